import type { ModuleKey } from '../../src/shared/rights'
import { auditStatuses, hasApprovedVersion, isPending, auditDecisions } from '../../src/shared/approvals'
import {
  evaluateDecision,
  canDecide,
  canDecideRevocation,
  isApprover,
  pendingDecisions,
  resolveApprovers,
  withCachedUsers,
  type ApprovalHistory,
  type ApprovalStep,
} from './approvals'
import type { Attachment } from './attachments'
import type { Book } from './book'
import { isReservedForCreator, requireCreator } from './creators'
import { sql } from './database'
import type { Shape } from './fields'
import {
  hasRevocations,
  isGeneratedByOwner,
  kinds,
  type BaseRecord,
  type Kind,
  type StoredRecord,
} from './kind'
import {
  notifyAboutApproval,
  sendPendingSummary,
  sendSummaries,
  type DeferMessage,
  type NotificationOptions,
} from './messages'
import { logRecordOperation } from './operationLog'
import { refuse } from './refusal'
import type { Right } from './rights'

// The steps that users take in an approval. Each one stores the decision, writes the operation log and notifies others.

/** A decision as a request contains it. */
export interface Decision {
  /** '1': approve; '2': reject. */
  auditType?: string
  remark?: string
  attach_list?: Attachment[]
}
/** Returns whether a decision is to approve. Refuses a request that contains neither decision. */
function isApproval({ auditType }: Decision): boolean {
  if (auditType === String(auditDecisions.approve)) return true
  if (auditType === String(auditDecisions.reject)) return false
  refuse('请选择通过或驳回')
}

/**
 * Approves or rejects a record as the acting user, and returns the updated record. `decision.auditType` is a code
 * from `auditDecisions` as text. If a correction is rejected, the record stays as it was approved. Throws a refusal if it isn't
 * this user's turn. Pass `deferApproval` to summarize the messages about several approved records.
 */
export function approveOrReject<S extends Shape>(
  book: Book,
  kind: Kind<S>,
  id: number | string | undefined,
  decision: Decision,
  { deferApproval }: Pick<NotificationOptions, 'deferApproval'> = {},
): StoredRecord<S> {
  const record = book.requireCurrentRevision(book.get(kind, id, { withCorrection: true }))
  if (!isPending(record)) refuse('该数据已审核,请刷新后查看')
  const hasApproved = isApproval(decision)
  const before = book.approval(kind, record.id)
  const isCorrection = !!record.has_correction
  const rejection = isCorrection ? '更正驳回' : '审核驳回'
  const step = {
    ...newStep(book, hasApproved ? '审核通过' : rejection, decision.remark),
    ...(decision.attach_list && { attach_list: decision.attach_list }),
  }
  const [history, audit_status] = evaluateDecision(
    book.withHiddenRecords,
    kind,
    record,
    before,
    step,
    hasApproved,
  )
  addToDecisionList(book, record, kind.approvalCode, step, hasApproved)
  const derived =
    audit_status === auditStatuses.approved && kind.deriveFields?.(record, book.withHiddenRecords)
  const saved =
    isCorrection && !hasApproved
      ? book.rejectCorrection(kind, record.id, history)
      : book.saveWithApproval(kind, { ...record, ...derived, audit_status }, history)
  logAndNotify(book, kind, saved, history, step.operate_command, {
    remark: decision.remark,
    rejectedCorrection: isCorrection && !hasApproved ? record : undefined,
    recipients: [record.user_id, before!.corrector ?? record.user_id],
    previousApprovers: before!.currentApprovers.map((each) => each.user_id),
    deferApproval,
  })
  return saved
}

/**
 * Asks the approvers of an approved record to revoke its approval, so that it can be changed. The record stays in effect
 * until an approver accepts the request. Throws a refusal in these cases:
 * - The acting user may not change the record.
 * - The record isn't approved.
 * - Its approvers have been asked already.
 */
export function requestRevocation(
  book: Book,
  kind: Kind,
  id: number | string | undefined,
  { remark }: Pick<Decision, 'remark'>,
): void {
  const record = book.requireCurrentRevision(book.get(kind, id, { withCorrection: true }))
  requireCreator(book, kind, record)
  const approval = book.approval(kind, record.id)
  if (record.audit_status !== auditStatuses.approved || !approval || !kind.revocationCode)
    refuse('该数据当前不能申请撤销')
  if (approval.revocation) refuse('已申请撤销,请等待审核')
  const step = newStep(book, '申请撤销', remark)
  const history = { ...approval, steps: [...approval.steps, step], revocation: step }
  const saved = book.saveWithApproval(kind, record, history)
  logAndNotify(book, kind, saved, history, step.operate_command)
}

/**
 * Accepts or rejects the request to revoke a record's approval, and returns the updated record. `decision.auditType` is a
 * code from `auditDecisions` as text. A record with a revoked approval counts as rejected.
 */
export function decideRevocation<S extends Shape>(
  book: Book,
  kind: Kind<S>,
  id: number | string | undefined,
  decision: Decision,
): StoredRecord<S> {
  const record = book.requireCurrentRevision(book.get(kind, id))
  const approval = book.approval(kind, record.id)
  if (!approval?.revocation) refuse('该数据没有撤销申请')
  if (!canDecideRevocation(approval, book.actor.user.id)) refuse('您不是当前审核人')
  const isAccepted = isApproval(decision)
  const { revocation: request, ...withoutRequest } = approval
  const step = newStep(book, isAccepted ? '撤销通过' : '撤销驳回', decision.remark)
  addToDecisionList(book, record, kind.revocationCode, step, isAccepted)
  const history = { ...withoutRequest, steps: [...approval.steps, step] }
  const audit_status = isAccepted ? auditStatuses.rejected : record.audit_status
  const saved = book.saveWithApproval(kind, { ...record, audit_status }, history)
  // The creator has to know when his record is no longer in effect.
  const recipients = isAccepted ? [request.user_id, record.user_id] : [request.user_id]
  logAndNotify(book, kind, saved, history, step.operate_command, { remark: decision.remark, recipients })
  return saved
}

/**
 * Resets an approved record to awaiting approval, and returns the updated record. All approvers have to decide again. Throws
 * a refusal in these cases:
 * - The record isn't approved, or it needs no approval.
 * - Its approvers have been asked to revoke the approval, and haven't decided yet.
 * - The record is locked: `kind.lockReason` returns a message.
 * - The acting user isn't an approver of the record.
 */
export function reopenApproval<S extends Shape>(
  book: Book,
  kind: Kind<S>,
  id: number | string | undefined,
): StoredRecord<S> {
  const record = book.requireCurrentRevision(book.get(kind, id, { withCorrection: true }))
  const before = book.approval(kind, record.id)
  if (record.audit_status !== auditStatuses.approved || !before || before.revocation)
    refuse('该数据当前不能变更审核状态')
  const lockReason = kind.lockReason?.(record, book.withHiddenRecords)
  if (lockReason) refuse(lockReason)
  if (!isApprover(before, book.actor.user.id)) refuse('您不是当前审核人')
  const step = newStep(book, '变更为待审核')
  const steps = [...before.steps, step]
  // None of the former decisions counts any more.
  const history = { steps, past: steps.length, home: before.home }
  const saved = book.saveWithApproval(kind, { ...record, audit_status: auditStatuses.pending }, history)
  logAndNotify(book, kind, saved, history, step.operate_command)
  return saved
}

/**
 * Recalculates who has to decide on the pending records of a book, and notifies new approvers. Call it after a change of
 * approval settings, users or rights.
 */
export function reassignPendingDecisions(book: Book): void {
  const { withHiddenRecords } = book
  const pending = withHiddenRecords.query<{ id: number; kind: string; approvers: string }>(
    `select id, kind, (select json_group_array(user_id) from awaited where record = records.id and now = 1) as approvers
     from records where id in (select record from awaited where book = @book)`,
  )
  // A record that no other current approver knows of gets a separate message. The others are counted in one summary.
  const reassign = (deferRequest: DeferMessage) => {
    for (const { id, kind: name, approvers } of pending) {
      const kind = kinds.get(name)!
      const record = withHiddenRecords.get(kind, id, { withCorrection: true })
      const approval = withHiddenRecords.approval(kind, id)!
      updatePendingDecisions(withHiddenRecords, kind, record, approval)
      logAndNotify(withHiddenRecords, kind, record, approval, '', {
        previousApprovers: JSON.parse(approvers),
        deferRequest,
      })
    }
  }
  sendSummaries(
    (deferRequest) => withCachedUsers(withHiddenRecords, () => reassign(deferRequest)),
    (reader) => sendPendingSummary(withHiddenRecords, reader),
  )
}

/**
 * Returns which buttons the acting user sees on the detail page of a record: `{ edit: '1', delete: '0', … }`. He can only
 * edit or delete the record if he has this right in `module`.
 */
export function allowedActions(
  book: Book,
  kind: Kind,
  record: StoredRecord<any>,
  hasRight: (right: Right) => boolean,
  module: ModuleKey | undefined = book.moduleOf(kind, record),
) {
  const isReserved = isReservedForCreator(book, kind, record)
  const mayChange = (operation: 'edit' | 'delete') =>
    !isReserved && (!module || hasRight(`${module}.${operation}`))
  const approval = book.approval(kind, record.id)
  const user = book.actor.user.id
  const toFlag = (isAllowed: boolean) =>
    isAllowed && !record.is_recyclebin && !isGeneratedByOwner(kind, record) ? '1' : '0'
  const hasBeenApproved = !!approval && hasApprovedVersion(record)
  const isWaiting = isPending(record) || !!approval?.correction
  // Once approved, records of some kinds can only be deleted after a revocation, and only be changed after one or by a correction.
  const isProtected = hasBeenApproved && hasRevocations(kind)
  const isLocked = !!kind.lockReason?.(record, book.withHiddenRecords)
  const canChangeApproved = isProtected && !isWaiting && !approval.revocation && mayChange('edit')
  return {
    audit: toFlag(canDecide(approval, user)),
    edit: toFlag((!isProtected || isWaiting) && !isLocked && mayChange('edit')),
    delete: toFlag(!isProtected && !isLocked && mayChange('delete')),
    revoke_apply: toFlag(canChangeApproved), // asks the approvers to revoke the approval
    revoke_audit: toFlag(canDecideRevocation(approval, user)), // accepts or rejects that request
    // Resets the record to awaiting approval.
    change_status: toFlag(
      hasBeenApproved && !isWaiting && !approval.revocation && !isLocked && isApprover(approval, user),
    ),
    correction: toFlag(canChangeApproved), // changes the record without a revocation; it has to be approved again
  }
}

function newStep({ actor: { user, now } }: Book, operate_command: string, remark = ''): ApprovalStep {
  return { user_id: user.id, audit_name: user.name, operate_command, audit_time: now, remark }
}

/** Adds a decision to the table `decided`, from which approvers get the list of their decisions. */
function addToDecisionList(
  { db, id: book }: Book,
  { id }: BaseRecord,
  code: number,
  step: ApprovalStep,
  isApproved: boolean,
) {
  sql(
    db,
    'insert into decided (record, book, code, user_id, passed, command, time) values (?, ?, ?, ?, ?, ?, ?)',
  ).run(id, book, code, step.user_id, isApproved ? 1 : 0, step.operate_command, step.audit_time)
}

/**
 * Recalculates which approvers still have to decide on a record, and stores them in the table `awaited`. Each save of a
 * record does this. Call this function only if the approvers change without a save.
 * - `history`: omit it for a record that needs no approval.
 */
export function updatePendingDecisions(
  book: Book,
  kind: Kind,
  record: StoredRecord<any>,
  history?: ApprovalHistory,
): void {
  sql(book.db, 'delete from awaited where record = ?').run(record.id)
  const insert = sql(
    book.db,
    'insert into awaited (record, book, code, user_id, now) values (@record, @book, @code, @user_id, @now)',
  )
  for (const row of pendingDecisions(book.withHiddenRecords, kind, record, history))
    insert.run({ record: record.id, book: book.id, ...row })
}

/**
 * Logs an operation on a record, and sends messages about its approval. The messages go to the approvers whose turn it is.
 * If no approver has to decide any more, the creator gets a message with the decision.
 * - `history`: omit it for a record that needs no approval. Then no messages are sent.
 * - `operation`: a verb for the log, such as '修改'. Without it, nothing is logged.
 */
export function logAndNotify(
  book: Book,
  kind: Kind,
  record: StoredRecord<any>,
  history?: ApprovalHistory,
  operation = '',
  options: Omit<NotificationOptions, 'outcome'> = {},
): void {
  if (operation) logRecordOperation(book, kind, record, operation)
  // The message says so if the approval was revoked or reopened, or if a correction was rejected. Otherwise it says whether the
  // record is approved.
  const outcome = /^(撤销|变更|更正)/.test(operation) ? operation : ''
  const approval = history && resolveApprovers(book.withHiddenRecords, kind, record, history)
  if (kind.approvalCode)
    notifyAboutApproval(book.withHiddenRecords, kind, record, approval, { ...options, outcome })
}
