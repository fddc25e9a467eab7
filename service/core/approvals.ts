import { isDeepStrictEqual } from 'node:util'
import {
  approvalCodes,
  auditStatuses,
  isPending,
  auditModes,
  auditScopes,
  requiredApprovers,
  revocationStatuses,
} from '../../src/shared/approvals'
import { userTypes, rightsModes } from '../../src/shared/users'
import type { Attachment } from './attachments'
import type { Book } from './book'
import { displayNameSql, user, isAdministrator } from './company'
import { int, rows, text } from './fields'
import { defineKind, jsonPath, type BaseRecord, type Kind, type StoredRecord } from './kind'
import { refuse } from './refusal'

const approver = { user_id: int, user_name: text, audit_user_group_id: int }
const separateApprovers = {
  item_id: int,
  item_name: text,
  user_list: rows(approver),
  is_one_approve: int,
  is_audit_by_group: int,
  audit_in_order: int,
}

/** Who approves the records of one kind in a book, or the forms of one template. */
export const auditSetting = defineKind(
  'auditSetting',
  {
    /** Approval code of the kind. */
    workflow_type: int,
    /** Template of the approval forms, or 0. */
    module_id: int,
    is_one_approve: { ...int, default: requiredApprovers.one },
    /** 1: where all have to approve, they do so one after the other. */
    audit_in_order: int,
    /** 1: one approver decides for his whole group. */
    is_audit_by_group: int,
    /** `audit_type` only applies if there are separate approvers. */
    audit_mode: { ...int, default: auditModes.wholeBook },
    audit_type: { ...int, default: auditScopes.department },
    /** 1: each department or project has its own values of `is_one_approve` and the two fields below it. */
    is_deptproject_alone: int,
    audit_user_list: rows(approver),
    dept_audit_user_list: rows(separateApprovers),
    project_audit_user_list: rows(separateApprovers),
  },
  { dataset: false, type: 'workflow_type' },
)

interface Approver {
  user_id: number
  user_name: string
  audit_user_group_id: number
}
export interface ApprovalStep {
  user_id: number
  audit_name: string
  operate_command: string
  audit_time: string
  remark: string
  /** Pictures that the approver has added. */
  attach_list?: Attachment[]
  /** The groups that the approver has decided for: see `groupKeys`. */
  groups?: string[]
}
/**
 * What approvers have decided on a record, as it is stored with the record. It doesn't say who has to approve: that depends
 * on today's settings, see `resolveApprovers`.
 */
export interface ApprovalHistory {
  steps: ApprovalStep[]
  /** How many of the steps no longer count, because the record was saved or reopened since. */
  past: number
  /**
   * The routing of the record when it was last in effect, or else at the first decision. These approvers still have to
   * approve it after it has moved to another department or project. Before the first decision, it is only stored if the
   * record has moved to where it would need no approval.
   */
  home?: ApprovalRouting
  /** A request to revoke the approval that is still open. */
  revocation?: ApprovalStep
  /** The fields that a correction changes, while it awaits approval. The record itself stays as it was approved. */
  correction?: Record<string, unknown>
  /** Id of the user who has entered this correction. */
  corrector?: number
}
export interface Approval extends ApprovalHistory {
  /** Everybody who approves the record by today's settings. */
  approvers: Approver[]
  /** The approvers who still have to decide. */
  pendingApprovers: Approver[]
  /** The pending approvers whose turn it is. */
  currentApprovers: Approver[]
  /** Whether approvers decide one after the other. */
  isInOrder: boolean
}
/** The fields of a record that decide who approves it. */
type ApprovalRouting = Record<string, unknown>

/** Returns the fields of a record that determine its approvers: department, project and template. */
export const approvalRouting = (
  { templateField = '' }: Kind,
  record: Record<string, unknown>,
): ApprovalRouting => ({
  department_id: record.department_id,
  project_id: record.project_id,
  ...(templateField && { [templateField]: record[templateField] }),
})

/** Who has to approve a record by one setting. */
interface ApprovalRule {
  /** The department or project that has these approvers, or 0 for the whole book. */
  itemId: number
  approvers: Approver[]
  /** The approvers, and those who have left the company since: their decisions still count. */
  allApprovers: Approver[]
  isOneEnough: boolean
  isInOrder: boolean
  /** No approver was chosen, so the administrator decides. Ignored if the record has other rules. */
  isStandIn?: boolean
}

/** Kinds of record by which the company spends money. */
const spendingCodes = new Set<number>([
  approvalCodes.expense,
  approvalCodes.expenseClaim,
  approvalCodes.payable,
  approvalCodes.advancePaid,
  approvalCodes.purchase,
  approvalCodes.purchaseContract,
  approvalCodes.outsourcingTask,
])

/** Returns who approves a record by today's settings, or undefined if it needs no approval. */
function findRule(book: Book, kind: Kind, routing: ApprovalRouting): ApprovalRule | undefined {
  const module_id = Number(kind.templateField && routing[kind.templateField]) || 0
  const setting = book.first(auditSetting, { workflow_type: kind.approvalCode, module_id })
  if (!setting) return
  let { audit_user_list: listedUsers, is_one_approve, is_audit_by_group, audit_in_order } = setting
  let itemId = 0
  let isStandIn = false
  if (setting.audit_mode === auditModes.separate) {
    const byProject = setting.audit_type === auditScopes.project
    const ownItemId = byProject ? routing.project_id : routing.department_id
    const entry = scopedEntries(setting).find((each) => each.item_id === ownItemId)
    if (entry) {
      listedUsers = entry.user_list
      itemId = entry.item_id
      const hasOwnRules = setting.is_deptproject_alone === 1
      if (hasOwnRules) ({ is_one_approve, is_audit_by_group, audit_in_order } = entry)
    } else {
      isStandIn = !listedUsers.some(isUser)
      listedUsers = approversOfUnlistedItem(book, setting, { isNew: !!ownItemId })
    }
  }
  const allApprovers = listedUsers.filter(isUser)
  if (!allApprovers.length) return
  // If all approvers have left, the administrator decides.
  const approvers = activeApprovers(book, allApprovers)
  if (!approvers.length) return administratorRule(book)
  /** Removes the groups if each approver decides only for himself. */
  const withValidGroups = (users: Approver[]) =>
    users.map((user) => (is_audit_by_group === 1 ? user : { ...user, audit_user_group_id: 0 }))
  const isOneEnough = is_one_approve !== requiredApprovers.all
  return {
    itemId,
    approvers: withValidGroups(approvers),
    allApprovers: withValidGroups(allApprovers),
    isOneEnough,
    isInOrder: !isOneEnough && audit_in_order === 1,
    isStandIn,
  }
}

/** Entries without a user only keep their place in a list of approvers. */
const isUser = ({ user_id }: Approver) => user_id > 0

type ApproverLists = typeof auditSetting.defaults
const scopedEntries = ({ audit_type, dept_audit_user_list, project_audit_user_list }: ApproverLists) =>
  audit_type === auditScopes.project ? project_audit_user_list : dept_audit_user_list

/**
 * Returns who approves records without an entry in a setting: those of a new department or project (`isNew`), or without any.
 * - If all others have approvers, no money is spent without approval: the approvers of the whole book decide, or else the
 *   administrator. Expenses without a project are an exception, such as the rent.
 * - Otherwise, records of new ones need no approval. The approvers of the whole book decide on the rest.
 */
export function approversOfUnlistedItem(
  book: Book,
  setting: ApproverLists,
  { isNew }: { isNew: boolean },
): Approver[] {
  const { workflow_type, audit_type, audit_user_list } = setting
  const isRequired =
    spendingCodes.has(workflow_type) &&
    (isNew || audit_type !== auditScopes.project) &&
    haveAllApprovers(book, scopedEntries(setting))
  if (isRequired && !audit_user_list.some(isUser)) return administratorRule(book).approvers
  return isRequired || !isNew ? audit_user_list : []
}

/** Returns whether all departments or projects in `entries` have approvers. Deleted ones don't count. */
function haveAllApprovers(book: Book, entries: ReturnType<typeof scopedEntries>): boolean {
  const existing = book.query<{ id: number }>(
    'select id from records where id in (select value from json_each(@ids)) and deleted = 0',
    { ids: JSON.stringify(entries.map(({ item_id }) => item_id)) },
  )
  const ids = new Set(existing.map(({ id }) => id))
  return (
    ids.size > 0 && entries.every(({ item_id, user_list }) => !ids.has(item_id) || user_list.some(isUser))
  )
}

/** Returns the approvers who can still sign in and open the book, with their current names. */
function activeApprovers(book: Book, approvers: Approver[]): Approver[] {
  const users = companyUsers(
    book,
    approvers.map((each) => each.user_id),
  )
  if (!users) return approvers
  return approvers.flatMap((approver) => {
    const found = users.find(({ id, opens }) => id === approver.user_id && opens)
    return found ? [{ ...approver, user_name: found.name }] : []
  })
}

interface CompanyUser {
  id: number
  name: string
  /** 1: the administrator. */
  user_type: number
  /** The user's rights in the book, or those of his role, as JSON. */
  rights: string | null
  /** 1: the user can sign in and open the book. */
  opens: number
}
const cachedUsers = new WeakMap<Book, CompanyUser[]>()
/**
 * Returns the users of the company to which an account book belongs, the founder first.
 * - `opens` is 0 for users who can't open the book.
 * - `neededIds`: pass the ids if you need only these users. The result may still contain others.
 * - Returns undefined for the book with the company's shared records.
 */
export function companyUsers(book: Book, neededIds?: number[]): CompanyUser[] | undefined {
  const cached = cachedUsers.get(book)
  if (cached || !book.companyId) return cached
  const hasRoles = book.settings.user_manage_mode !== rightsModes.perUser
  return book.query<CompanyUser>(
    `select *, is_lock <> 1 and (user_type = ${userTypes.administrator} or rights is not null) as opens from (
       select person.id, ${displayNameSql('person')} as name,
         person.fields ->> ${jsonPath(user, 'user_type')} as user_type, person.fields ->> ${jsonPath(user, 'is_lock')} as is_lock,
         iif(@hasRoles, role.fields, person.fields) ->> ('$.rights."' || cast(@book as integer) || '"') as rights
       from records person left join records role on role.id = person.fields ->> ${jsonPath(user, 'role_id')} and role.kind = 'role'
       where person.book = @company and person.kind = 'user' and person.deleted = 0
         ${neededIds ? 'and person.id in (select value from json_each(@ids))' : ''}) order by id`,
    { company: book.companyId, hasRoles: hasRoles ? 1 : 0, ids: JSON.stringify(neededIds ?? []) },
  )
}

/**
 * Calls `run` while the company's users are cached. Use it to read many approvals of a book faster. `run` must not change
 * users.
 */
export function withCachedUsers(book: Book, run: () => void): void {
  const users = companyUsers(book)
  if (users) cachedUsers.set(book, users)
  try {
    run()
  } finally {
    cachedUsers.delete(book)
  }
}

const administratorRule = (book: Book): ApprovalRule => {
  const administrator = companyUsers(book)?.find(isAdministrator)
  const approvers = administrator
    ? [{ user_id: administrator.id, user_name: administrator.name, audit_user_group_id: 0 }]
    : []
  return { itemId: 0, approvers, allApprovers: approvers, isOneEnough: true, isInOrder: false }
}

const emptyHistory: ApprovalHistory = { steps: [], past: 0 }

/** Returns the rules that a record has to satisfy: that of its routing now, and that of its former one (`home`). */
const findRules = (
  book: Book,
  kind: Kind,
  record: ApprovalRouting,
  { home }: ApprovalHistory,
): ApprovalRule[] => {
  const now = approvalRouting(kind, record)
  const rules = (home && !isDeepStrictEqual(home, now) ? [home, now] : [now]).flatMap(
    (routing) => findRule(book, kind, routing) ?? [],
  )
  const chosenRules = rules.filter(({ isStandIn }) => !isStandIn)
  return chosenRules.length ? chosenRules : rules
}

/** The rules found by `startApproval`: saving the record and notifying its approvers need them again. */
const cachedRules = new WeakMap<ApprovalHistory, ApprovalRule[]>()

/**
 * Returns the approval history to store with a new or changed record. Returns undefined if no approval is needed.
 * - `previous`: the history before the change. Its decisions stay in the history, but all approvers have to decide again. Its
 *   `home` has to be set.
 */
export function startApproval(
  book: Book,
  kind: Kind,
  record: ApprovalRouting,
  previous?: ApprovalHistory,
): ApprovalHistory | undefined {
  const { steps, home: formerRouting } = previous ?? emptyHistory
  const history: ApprovalHistory = {
    steps,
    past: steps.length,
    home: steps.length ? formerRouting : undefined,
  }
  let rules = findRules(book, kind, record, history)
  // Before the first decision, a record can move to another department. If that has no approvers, it keeps the former ones.
  if (formerRouting && !history.home && !hasChosenApprovers(rules) && findRule(book, kind, formerRouting)) {
    history.home = formerRouting
    rules = findRules(book, kind, record, history)
  }
  // The administrator needn't approve what he enters himself, unless he was chosen to.
  const needsStandIn = rules.length > 0 && (!!previous || !isEnteredByAdministrator(book))
  const needsApproval = hasChosenApprovers(rules) || needsStandIn
  if (!kind.templateField && !history.home && !needsApproval) return
  cachedRules.set(history, rules)
  return history
}

const hasChosenApprovers = (rules: ApprovalRule[]) => rules.some(({ isStandIn }) => !isStandIn)
const isEnteredByAdministrator = (book: Book) =>
  !!companyUsers(book)?.some((each) => each.id === book.actor.user.id && isAdministrator(each))

/**
 * Returns the approval history of a record together with its approvers by today's settings:
 * - `approvers`: all of them
 * - `pendingApprovers`: those who still have to decide
 * - `currentApprovers`: those whose turn it is
 */
export function resolveApprovers(
  book: Book,
  kind: Kind,
  record: ApprovalRouting,
  history: ApprovalHistory,
): Approval {
  const found =
    cachedRules.get(history) ?? findRules(book, kind, { ...record, ...history.correction }, history)
  const rules = found.length ? found : [administratorRule(book)]
  const approvers = withoutDuplicates(rules.flatMap((rule) => rule.approvers))
  const approval = { ...history, approvers, isInOrder: rules.some((rule) => rule.isInOrder) }
  if (!history.correction && record.audit_status !== auditStatuses.pending)
    return { ...approval, pendingApprovers: [], currentApprovers: [] }

  const steps = validSteps(history)
  const openRules = rules.map((rule) => ({ ...rule, approvers: missingApprovers(rule, steps) }))
  const pendingApprovers = withoutDuplicates(openRules.flatMap((rule) => rule.approvers))
  if (pendingApprovers.length)
    return {
      ...approval,
      pendingApprovers,
      currentApprovers: withoutDuplicates(openRules.flatMap(nextApprovers)),
    }
  // New settings may need no further approver. They can't approve a record by themselves, so another approver still has to.
  const others = approvers.filter((each) => !hasDecided(each, steps))
  const lastApprovers = others.length ? others : administratorRule(book).approvers
  return { ...approval, pendingApprovers: lastApprovers, currentApprovers: lastApprovers }
}

const withoutDuplicates = (users: Approver[]) => [
  ...new Map(users.map((user) => [user.user_id, user])).values(),
]
/** Returns the decisions that still count: those since the record was last saved or reopened. */
const validSteps = ({ steps, past }: ApprovalHistory) => steps.slice(past)
const hasDecided = ({ user_id }: Approver, steps: ApprovalStep[]) =>
  steps.some((step) => step.user_id === user_id)
/**
 * Returns the key of an approver's group as a list, which is empty without a group. The key contains the department or
 * project, because a group decides for each one separately.
 */
const groupKeys = ({ itemId }: ApprovalRule, { audit_user_group_id: group }: Approver) =>
  group ? [`${itemId} ${group}`] : []

/**
 * Returns the approvers of a rule who still have to decide. One decision counts for the approver's group, or for everybody if
 * one approver is enough. It still counts after the approver has left, or has changed to another group.
 */
function missingApprovers(rule: ApprovalRule, steps: ApprovalStep[]): Approver[] {
  const decided = rule.allApprovers.filter((each) => hasDecided(each, steps))
  if (rule.isOneEnough && decided.length) return []
  const decidedGroups = new Set([
    ...decided.flatMap((each) => groupKeys(rule, each)),
    ...steps.flatMap((step) => step.groups ?? []),
  ])
  return rule.approvers.filter(
    (each) => !hasDecided(each, steps) && !groupKeys(rule, each).some((group) => decidedGroups.has(group)),
  )
}

/** Returns the approvers whose turn it is: all of them, or the first one and his group if they decide in order. */
function nextApprovers({ approvers, isInOrder }: ApprovalRule): Approver[] {
  const [next] = approvers
  if (!isInOrder || !next) return approvers
  const group = next.audit_user_group_id
  return group ? approvers.filter((each) => each.audit_user_group_id === group) : [next]
}

const includesUser = (users: Approver[] | undefined, user: number) =>
  !!users?.some((each) => each.user_id === user)
export const canDecide = (approval: Approval | undefined, user: number) =>
  includesUser(approval?.currentApprovers, user)
export const isApprover = ({ approvers }: Approval, user: number) => includesUser(approvers, user)
export const canDecideRevocation = (approval: Approval | undefined, user: number) =>
  !!approval?.revocation && isApprover(approval, user)

/**
 * Returns a row `{ code, user_id, now }` for each user who still has to decide on a record. The rows are for the table
 * `awaited`. Returns [] if no decision is pending.
 * - `code`: the kind's `approvalCode`. For a requested revocation, its `revocationCode`.
 * - `now`: 1 if it is the user's turn, 0 if other approvers have to decide first.
 */
export function pendingDecisions(
  book: Book,
  kind: Kind,
  record: StoredRecord<any>,
  history: ApprovalHistory | undefined,
) {
  const awaitsApproval = isPending(record) || !!history?.correction
  if (!history || record.is_recyclebin || !(awaitsApproval || history.revocation)) return []
  const { approvers, pendingApprovers, currentApprovers } = resolveApprovers(book, kind, record, history)
  if (awaitsApproval)
    return pendingApprovers.map(({ user_id }) => ({
      code: kind.approvalCode,
      user_id,
      now: includesUser(currentApprovers, user_id) ? 1 : 0,
    }))
  // Any one of the approvers can decide on a revocation.
  return approvers.map(({ user_id }) => ({ code: kind.revocationCode, user_id, now: 1 }))
}

/**
 * Returns what a decision changes, without saving anything: the new approval history of the record, and its new
 * `audit_status`:
 * - `pending`: other approvers still have to decide
 * - `rejected` or `approved`
 * Throws a refusal if it isn't the turn of the user in `step`, or if the record has no `approval`.
 */
export function evaluateDecision(
  book: Book,
  kind: Kind,
  record: ApprovalRouting,
  approval: Approval | undefined,
  step: ApprovalStep,
  isApproved: boolean,
): [ApprovalHistory, number] {
  if (!approval || !canDecide(approval, step.user_id)) refuse('您不是当前审核人')
  const routing = approvalRouting(kind, record)
  const rules = findRules(book, kind, record, approval)
  const groups = rules.flatMap((rule) =>
    rule.approvers.flatMap((each) => (each.user_id === step.user_id ? groupKeys(rule, each) : [])),
  )
  // If the record still waits, saving it adds its correction again.
  const history = { ...approval, steps: [...approval.steps, { ...step, groups }], correction: undefined }
  // `home` stays the same until the record is approved, also if it has moved to another department or project since.
  const firstRouting = approval.home ?? routing
  if (!isApproved) return [{ ...history, home: firstRouting }, auditStatuses.rejected]
  const isComplete = rules.every((rule) => !missingApprovers(rule, validSteps(history)).length)
  return isComplete
    ? [{ ...history, home: routing }, auditStatuses.approved]
    : [{ ...history, home: firstRouting }, auditStatuses.pending]
}

/**
 * Returns the fields about the approval of a record, for the reply of its detail page:
 * - `audithistory_list`: all decisions and requests so far.
 * - `unaudit_list`: the approvers who still have to decide, on the record or on a request to revoke its approval.
 * - `audit_in_order`: 1 if the approvers decide one after the other, otherwise 0.
 * - `revoke_status`: a code from `revocationStatuses`, or 0.
 * Without an `approval`, both lists are empty.
 */
export function approvalTrail(approval?: Approval) {
  const { isInOrder, steps = [], revocation, approvers, pendingApprovers } = approval ?? {}
  return {
    audit_in_order: isInOrder ? 1 : 0,
    audithistory_list: steps.map(({ groups: _, ...step }) => ({
      ...step,
      step_name: step.operate_command.includes('撤销') ? '撤销' : '审核',
    })),
    unaudit_list: ((revocation ? approvers : pendingApprovers) ?? []).map(({ user_id, user_name }) => ({
      user_id,
      audit_name: user_name,
      step_name: revocation ? '撤销' : '审核',
    })),
    revoke_status: approval ? revocationStatus(approval) : 0,
  }
}
function revocationStatus({ steps, revocation }: ApprovalHistory) {
  if (revocation) return revocationStatuses.open
  return steps.at(-1)?.operate_command === '撤销驳回' ? revocationStatuses.rejected : 0
}

/** Returns the reply fields with the approval status that users see: pending while a correction awaits approval. */
export function approvalStatusReply(record: Pick<BaseRecord, 'audit_status' | 'has_correction'>) {
  const audit_status = record.has_correction ? auditStatuses.pending : record.audit_status
  return { status: audit_status, status_cn: approvalStatusText({ audit_status }) }
}

export const approvalStatusText = ({ audit_status }: Pick<BaseRecord, 'audit_status'>) =>
  ['草稿', '待审核', '审核驳回', '已审核'][audit_status] ?? ''
