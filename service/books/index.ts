// All that a room needs of the bookkeeping core.
export { auditSetting, mayDecide, statusText, trail, type Approval } from './approvals'
export { attachments, type Attachment } from './attachments'
export { bookData, dataOf, type BookData } from './bookData'
export { Book, type Actor } from './book'
export { accountBook, calledAs, company, role, user, userDefaults, type Role, type User } from './company'
export type { Db } from './database'
export { type Copied, copier } from './copy'
export { actionsOn, applyRevoke, audit, auditRevoke, releaseGone, reopen, type Decision } from './deciding'
export { clearBook, eraseBook, eraseCompany, refuseClearing } from './erase'
export {
  answers,
  anything,
  askedIn,
  code,
  date,
  idOf,
  lines,
  listOf,
  longText,
  money,
  moneyIn,
  named,
  omit,
  optional,
  ours,
  phone,
  pick,
  place,
  price,
  quantity,
  rate,
  round,
  rows,
  fromLedger,
  text,
  yuan,
  yuans,
  type Asked,
  type Request,
  type Shape,
  type Values,
} from './fields'
export {
  kind,
  kinds,
  moduleOf,
  path,
  shown,
  titleOf,
  type Copying,
  type Effect,
  type Kind,
  type Standing,
  type Stored,
} from './kind'
export { balance, balanceAfter, balances, changes, flows, ofSeen } from './ledger'
export { debts, ledger, notBelow0, transact, wouldRefuse, type Bounds } from './ledgers'
export { asLink, linked, type Linked } from './links'
export { leaveNames } from './heirs'
export { log } from './log'
export { isOthers, respectMaker } from './makers'
export {
  concerns,
  hiddenSum,
  message,
  noted,
  notify,
  seesSum,
  settleNotices,
  waitingFor,
  type News,
} from './notices'
export { openBooks } from './open'
export type { Price } from './prices'
export { markRead, readAmong } from './readings'
export { slice, type Criterion, type Range } from './query'
export { Refusal, refuse } from './refusal'
export { everyRight, finer, grant, operationsOf, rightsToSettle, type Right, type Rights } from './rights'
export { scopeClasses, type Scope, type ScopeClass } from './scope'
export { respectSeals, seal, sealTypes } from './seals'
export * as sessions from './sessions'
export { findable, meant, plain, sought } from './words'
