import type { ModuleKey } from '../../src/shared/rights'
import {
  asked,
  approves,
  awaited,
  decide,
  knowingPeople,
  mayDecide,
  mayDecideRevocation,
  type Verdicts,
  type Step,
} from './approvals'
import type { Attachment } from './attachments'
import type { Book } from './book'
import { sql } from './database'
import type { Shape } from './fields'
import { kinds, type Kind, type Standing, type Stored } from './kind'
import { logRecord } from './log'
import { isOthers, respectMaker } from './makers'
import { askAtOnce, tellOf, type Telling } from './notices'
import { refuse } from './refusal'
import type { Right } from './rights'

// Who decides on a record, what follows from that, and who is told.

export interface Decision {
  auditType?: string
  remark?: string
  attach_list?: Attachment[]
}
const passes = ({ auditType }: Decision) =>
  auditType === '1' || (auditType !== '2' && refuse('请选择通过或驳回'))

/** An approver passes (`auditType` 1) or rejects (2) a record that awaits approval. */
export function audit<S extends Shape>(
  book: Book,
  kind: Kind<S>,
  id: number | string | undefined,
  fields: Decision,
): Stored<S> {
  const record = book.asSeen(book.get(kind, id))
  if (record.audit_status !== 1) refuse('该数据已审核,请刷新后查看')
  const pass = passes(fields)
  const step = {
    ...stepOf(book, pass ? '审核通过' : '审核驳回', fields.remark),
    ...(fields.attach_list && { attach_list: fields.attach_list }),
  }
  const before = book.approval(kind, record.id)
  const [approval, audit_status] = decide(book.whole, kind, record, before, step, pass)
  noteDecision(book, record, kind.approval, step, pass)
  const derived = audit_status === 3 && kind.derive?.(record, book.whole)
  const saved = book.decided(kind, { ...record, ...derived, audit_status }, approval)
  tell(book, kind, saved, approval, step.operate_command, {
    remark: fields.remark,
    had: before!.now.map((each) => each.user_id),
  })
  return saved
}

/** Asks the approvers to take an approved record back. */
export function applyRevoke(
  book: Book,
  kind: Kind,
  id: number | string | undefined,
  fields: Pick<Decision, 'remark'>,
): void {
  const record = book.asSeen(book.get(kind, id))
  respectMaker(book, kind, record)
  const approval = book.approval(kind, record.id)
  if (record.audit_status !== 3 || !approval || !kind.revocation) refuse('该数据当前不能申请撤销')
  if (approval.revocation) refuse('已申请撤销,请等待审核')
  const step = stepOf(book, '申请撤销', fields.remark)
  const after = { ...approval, steps: [...approval.steps, step], revocation: step }
  tell(book, kind, book.decided(kind, record, after), after, step.operate_command)
}

/** An approver grants (`auditType` 1) or refuses (2) that; a record taken back stands as rejected. */
export function auditRevoke<S extends Shape>(
  book: Book,
  kind: Kind<S>,
  id: number | string | undefined,
  fields: Decision,
): Stored<S> {
  const record = book.asSeen(book.get(kind, id))
  const approval = book.approval(kind, record.id)
  if (!approval?.revocation) refuse('该数据没有撤销申请')
  if (!mayDecideRevocation(approval, book.actor.user.id)) refuse('您不是当前审核人')
  const pass = passes(fields)
  const { revocation, ...rest } = approval
  const step = stepOf(book, pass ? '撤销通过' : '撤销驳回', fields.remark)
  noteDecision(book, record, kind.revocation, step, pass)
  const taken = pass ? { ...record, audit_status: 2 } : record
  const after = { ...rest, steps: [...approval.steps, step] }
  const saved = book.decided(kind, taken, after)
  // Whoever has asked gets the answer, and the maker of a record that has left the books learns of it.
  const askers = [revocation.user_id, ...(pass ? [record.user_id] : [])]
  tell(book, kind, saved, after, step.operate_command, { remark: fields.remark, askers })
  return saved
}

/** An approver puts an approved record back to awaiting approval. */
export function reopen<S extends Shape>(
  book: Book,
  kind: Kind<S>,
  id: number | string | undefined,
): Stored<S> {
  const record = book.asSeen(book.get(kind, id))
  const before = book.approval(kind, record.id)
  if (record.audit_status !== 3 || !before || before.revocation) refuse('该数据当前不能变更审核状态')
  const held = kind.held?.(record, book.whole)
  if (held) refuse(held)
  if (!approves(before, book.actor.user.id)) refuse('您不是当前审核人')
  const step = stepOf(book, '变更为待审核')
  const steps = [...before.steps, step]
  const approval = { steps, past: steps.length, home: before.home }
  const saved = book.decided(kind, { ...record, audit_status: 1 }, approval)
  tell(book, kind, saved, approval, step.operate_command)
  return saved
}

/**
 * After a change of settings or accounts: whom today's settings name for what waits finds it. He is told of each record that
 * nobody else who may decide has been told of, and of the rest at once.
 */
export function releaseGone(book: Book): void {
  const waiting = book.whole.ask<{ id: number; kind: string; had: string }>(
    `select id, kind, (select json_group_array(user_id) from awaited where record = records.id and now = 1) as had
     from records where id in (select record from awaited where book = @book)`,
  )
  const rest = new Map<number, (() => void)[]>()
  const besides = (reader: number, tellHim: () => void) =>
    rest.set(reader, [...(rest.get(reader) ?? []), tellHim])
  const { whole } = book
  knowingPeople(whole, () => {
    for (const { id, kind: name, had } of waiting) {
      const kind = kinds.get(name)!
      const record = whole.get(kind, id)
      const approval = whole.approval(kind, id)!
      noteAwaited(whole, kind, record, approval)
      tell(whole, kind, record, approval, '', { had: JSON.parse(had), besides })
    }
  })
  for (const [reader, [tellHim, ...more]] of rest)
    if (more.length) askAtOnce(book.whole, reader)
    else tellHim!()
}

/**
 * The operations open to the user on a record, for its detail page: "1" or "0" each. `allowed` tests a right, of the
 * kind's own module or of the one that is named.
 */
export function actionsOn(
  book: Book,
  kind: Kind,
  record: Standing,
  allowed: (right: Right) => boolean,
  module: ModuleKey | undefined = book.moduleOf(kind, record),
) {
  const others = isOthers(book, kind, record)
  const may = (operation: 'edit' | 'delete') => !others && (!module || allowed(`${module}.${operation}`))
  const approval = book.approval(kind, record.id)
  const user = book.actor.user.id
  const own = !record.owner_id || !!kind.belongsTo
  const flag = (open: boolean) => (open && !record.is_recyclebin && own ? '1' : '0')
  const passed = record.audit_status === 3 && !!approval
  const fixed = passed && kind.revocation > 0
  const held = !!kind.held?.(record as Stored<any>, book.whole)
  const back = fixed && !approval.revocation
  return {
    audit: flag(record.audit_status === 1 && mayDecide(approval, user)),
    edit: flag(!fixed && !held && may('edit')),
    delete: flag(!fixed && !held && may('delete')),
    revoke_apply: flag(back && may('edit')),
    revoke_audit: flag(mayDecideRevocation(approval, user)),
    change_status: flag(passed && !approval.revocation && !held && approves(approval, user)),
    correction: flag(back && may('edit')),
  }
}

function stepOf({ actor: { user, now } }: Book, operate_command: string, remark = ''): Step {
  return { user_id: user.id, audit_name: user.name, operate_command, audit_time: now, remark }
}

/** Who has decided what, for the lists of those who did. */
function noteDecision({ db, id: book }: Book, { id }: Standing, code: number, step: Step, pass: boolean) {
  sql(
    db,
    'insert into decided (record, book, code, user_id, passed, command, time) values (?, ?, ?, ?, ?, ?, ?)',
  ).run(id, book, code, step.user_id, pass ? 1 : 0, step.operate_command, step.audit_time)
}

/** Whom a record awaits, for the lists of approvers. */
export function noteAwaited(book: Book, kind: Kind, record: Standing, verdicts?: Verdicts): void {
  sql(book.db, 'delete from awaited where record = ?').run(record.id)
  const wait = sql(
    book.db,
    'insert into awaited (record, book, code, user_id, now) values (@record, @book, @code, @user_id, @now)',
  )
  for (const each of awaited(book.whole, kind, record, verdicts))
    wait.run({ record: record.id, book: book.id, ...each })
}

/** Writes the log, and tells those whom a record concerns now. */
export function tell(
  book: Book,
  kind: Kind,
  record: Standing,
  verdicts?: Verdicts,
  operation = '',
  more: Omit<Telling, 'decided'> = {},
): void {
  if (operation) logRecord(book, kind, record as never, operation)
  const decided = /^(撤销|变更)/.test(operation) ? operation : ''
  const approval = verdicts && asked(book.whole, kind, record as never, verdicts)
  if (kind.approval) tellOf(book.whole, kind, record, approval, { ...more, decided })
}
