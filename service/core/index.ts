// The parts of the core that the features of the service use.
export { approvalStatusReply, approvalTrail, auditSetting, canDecide, type Approval } from './approvals'
export {
  allowedActions,
  approveOrReject,
  decideRevocation,
  reassignPendingDecisions,
  reopenApproval,
  requestRevocation,
  type Decision,
} from './approvalWorkflow'
export { attachments, type Attachment } from './attachments'
export {
  balance,
  balanceAfter,
  balancesBy,
  listBalanceChanges,
  listEffects,
  visiblePostingsOnly,
} from './balances'
export { Book, companiesBookId, type Actor, type RecordInput } from './book'
export {
  accountBook,
  company,
  displayNameSql,
  isAdministrator,
  role,
  user,
  userDefaults,
  type Role,
  type User,
} from './company'
export { createCopier, type CopyCounts } from './copy'
export { continueCostUpdates } from './continueCostUpdates'
export { defineCostUpdate, startCostUpdates } from './costUpdates'
export { isReservedForCreator, requireCreator } from './creators'
export type { Db } from './database'
export { datasetOf, datasets, type Dataset } from './datasets'
export { clearDatasets, eraseBook, eraseCompany, requireClearable } from './erase'
export {
  customFieldValues,
  date,
  fieldNamed,
  formatAmount,
  formatAmounts,
  fromLedger,
  idOf,
  int,
  jsonValue,
  longText,
  money,
  moneyFieldNames,
  omit,
  omitServerOnly,
  optional,
  parseList,
  phone,
  pickFields,
  price,
  quantity,
  rate,
  round,
  rows,
  rowsWithIds,
  serverOnly,
  sortOrder,
  text,
  type ClientInput,
  type RequestFields,
  type Shape,
  type Values,
} from './fields'
export {
  defineDependents,
  defineKind,
  jsonPath,
  kinds,
  moduleOf,
  titleOf,
  toReply,
  type BaseRecord,
  type CopyContext,
  type Effect,
  type Kind,
  type StoredRecord,
} from './kind'
export {
  anyBalance,
  defineLedger,
  dryRun,
  notBelow0,
  notOverSettled,
  runBeforeCommit,
  runScheduledUpdates,
  transact,
  type BalanceRule,
} from './ledgers'
export { findLinked, toLinkRow, type LinkedRecord } from './links'
export {
  canSeeAmount,
  countPendingDecisions,
  markMessagesRead,
  maskedAmount,
  message,
  notify,
  notifyCreator,
  wasCreatorNotified,
  remarkOf,
  sendSummaries,
  type DeferMessage,
  type NewMessage,
} from './messages'
export { openDatabase } from './openDatabase'
export { logOperation } from './operationLog'
export { periodLock, periodLockTypes, findPeriodLock, requireNoPeriodLock } from './periodLocks'
export { defineProductUpdate, endOfDay, updateProducts, type Moment, type Price } from './prices'
export { parsePage, positiveId, sortNumberOrder, type Criterion, type Range } from './query'
export { findReadIds, markAsRead } from './readReceipts'
export { Refusal, refuse } from './refusal'
export {
  allRights,
  rightsFor,
  moneyRight,
  operationsOf,
  rightsToSettle,
  type Right,
  type Rights,
} from './rights'
export {
  compactText,
  keywordCondition,
  matchesKeyword,
  normalizePhoneOrName,
  splitKeyword,
  toSearchTerm,
  toSearchText,
} from './searchText'
export * as sessions from './sessions'
export { markDeletedInSettings } from './settingReferences'
export { scopeClasses, type Scope, type ScopeClass } from './visibility'
