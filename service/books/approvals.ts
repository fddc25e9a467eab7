import type { Attachment } from './attachments'
import type { Book } from './book'
import { calledAs, user } from './company'
import { code, rows, text } from './fields'
import { kind, path, type Kind, type Standing } from './kind'
import { refuse } from './refusal'

const approver = { user_id: code, user_name: text, audit_user_group_id: code }
const apart = {
  item_id: code,
  item_name: text,
  user_list: rows(approver),
  is_one_approve: code,
  is_audit_by_group: code,
  audit_in_order: code,
}

/** Who approves one kind of record in a book, or those of one template: for all of it, or apart for each department or project. */
export const auditSetting = kind(
  'auditSetting',
  {
    workflow_type: code,
    /** The template of approval forms that it is for. */
    module_id: code,
    /** 1: one approver is enough; 2: every one has to approve. */
    is_one_approve: { ...code, empty: 1 },
    audit_in_order: code,
    is_audit_by_group: code,
    /** 1: the whole book; 2: apart by department (audit_type 1) or project (2). */
    audit_mode: { ...code, empty: 1 },
    audit_type: { ...code, empty: 1 },
    is_deptproject_alone: code,
    audit_user_list: rows(approver),
    dept_audit_user_list: rows(apart),
    project_audit_user_list: rows(apart),
  },
  { data: false, type: 'workflow_type' },
)

interface Approver {
  user_id: number
  user_name: string
  audit_user_group_id: number
}
export interface Step {
  user_id: number
  audit_name: string
  operate_command: string
  audit_time: string
  remark: string
  /** The pictures that came with the decision. */
  attach_list?: Attachment[]
}
/** How far a record's approval has come. */
export interface Approval {
  approvers: Approver[]
  waiting: Approver[]
  one: boolean
  in_order: boolean
  steps: Step[]
  /** Where all have to pass it: those who have, since it was last saved or reopened, each for the group named. */
  agreed?: Approver[]
  /** What the choice of approvers went by when they last passed the record: a change goes to the same ones. */
  passed?: Chooser
  /** The same for one that they have sent back: it returns to them. */
  rejected?: Chooser
  /** An approved record that its maker wants back, and who decides on that. */
  revocation?: Step & { approvers?: Approver[] }
}
type Chooser = Record<string, unknown>

/** What of a record its approvers are chosen by. */
export const chooserOf = ({ template = '' }: Kind, record: Record<string, unknown>): Chooser => ({
  department_id: record.department_id,
  project_id: record.project_id,
  ...(template && { [template]: record[template] }),
})

type Chosen = Pick<Approval, 'approvers' | 'one' | 'in_order'>

/** Who approves a record by the settings of today; nothing when nobody is set to. */
function chosen(book: Book, kind: Kind, record: Chooser): Chosen | undefined {
  const module_id = Number(kind.template && record[kind.template]) || 0
  const setting = book.first(auditSetting, { workflow_type: kind.approval, module_id })
  if (!setting) return
  let { audit_user_list: users, is_one_approve, is_audit_by_group, audit_in_order } = setting
  if (setting.audit_mode === 2) {
    const byProject = setting.audit_type === 2
    const id = byProject ? record.project_id : record.department_id
    const list = byProject ? setting.project_audit_user_list : setting.dept_audit_user_list
    const entry = list.find((each) => each.item_id === id)
    if (!entry && id) return
    // What belongs to none of them is up to those who approve for the whole company.
    if (entry) {
      users = entry.user_list
      if (setting.is_deptproject_alone === 1) ({ is_one_approve, is_audit_by_group, audit_in_order } = entry)
    }
  }
  const named = users.filter((user) => user.user_id > 0)
  if (!named.length) return
  // Nothing waits for somebody who has gone: where nobody is left, the administrator decides.
  const there = stillThere(book, named)
  if (!there.length) return byAdministrator(book)
  const approvers = there.map((user) =>
    is_audit_by_group === 1 ? user : { ...user, audit_user_group_id: 0 },
  )
  const one = is_one_approve !== 2
  return { approvers, one, in_order: !one && audit_in_order === 1 }
}

/** Those of some approvers who can still decide: who sign in, and open this book. They go by their own names. */
function stillThere(book: Book, approvers: Approver[]): Approver[] {
  const people = peopleOf(book)
  if (!people?.length) return approvers
  return approvers.flatMap((approver) => {
    const person = people.find(({ id, opens }) => id === approver.user_id && opens)
    return person ? [{ ...approver, user_name: person.name }] : []
  })
}

interface Person {
  id: number
  name: string
  user_type: number
  /** Whether somebody still signs in, and has rights in the book: his own, or those of his role. */
  opens: number
}
/** The accounts of the company that a book belongs to, the founder's first. */
export const peopleOf = (book: Book): Person[] | undefined =>
  book.company
    ? book.ask<Person>(
        `select person.id, ${calledAs('person')} as name,
           person.fields ->> ${path(user, 'user_type')} as user_type, person.fields ->> ${path(user, 'is_lock')} <> 1 and (
             person.fields ->> ${path(user, 'user_type')} = 1
             or json_extract(iif(@byRole, role.fields, person.fields), '$.rights."' || cast(@book as integer) || '"') is not null) as opens
         from records person left join records role on role.id = person.fields ->> ${path(user, 'role_id')} and role.kind = 'role'
         where person.book = @company and person.kind = 'user' and person.deleted = 0 order by person.id`,
        { company: book.company, byRole: book.settings.user_manage_mode === 1 ? 0 : 1 },
      )
    : undefined
const byAdministrator = (book: Book): Chosen => {
  const administrator = peopleOf(book)?.find(({ user_type }) => user_type === 1)
  const approvers = administrator
    ? [{ user_id: administrator.id, user_name: administrator.name, audit_user_group_id: 0 }]
    : []
  return { approvers, one: true, in_order: false }
}

/**
 * The approval that a record has to pass as it is saved, or nothing when nobody is set to approve it. What approvers
 * have decided on once goes to those whom today's settings name for the record as it was then; where they name nobody,
 * for the record as it is. That, and a form, which is filed to be approved, goes to the administrator where nobody is
 * set to.
 */
export function approvalOf(book: Book, kind: Kind, record: Chooser, before?: Approval): Approval | undefined {
  const { steps = [], passed, rejected } = before ?? {}
  const known = passed || rejected || kind.template
  const by = chosenNow(book, kind, record, before) ?? (known ? byAdministrator(book) : undefined)
  if (!by?.approvers.length) return
  return { ...by, waiting: by.approvers, steps, passed, rejected }
}

function chosenNow(book: Book, kind: Kind, record: Chooser, before?: Approval): Chosen | undefined {
  const then = before?.passed ?? before?.rejected
  return (then && chosen(book, kind, then)) ?? chosen(book, kind, record)
}

/** Those of some approvers whom a record still needs: nobody twice, and one member speaks for his group. */
function stillNeeded(approvers: Approver[], agreed: Approver[]): Approver[] {
  const hasAgreed = ({ user_id }: Approver) => agreed.some((each) => each.user_id === user_id)
  const groups = [...agreed, ...approvers.filter(hasAgreed)].map((each) => each.audit_user_group_id)
  return approvers.filter(
    (each) => !hasAgreed(each) && !(each.audit_user_group_id && groups.includes(each.audit_user_group_id)),
  )
}

/** Who has passed a record that waits for others. Older ones tell it by their trail alone. */
function agreedOn({ agreed, approvers, waiting, steps }: Approval): Approver[] {
  if (agreed) return agreed
  const last = steps.findLastIndex(({ operate_command }) => operate_command !== '审核通过')
  const passed = steps.slice(last + 1).map((step) => step.user_id)
  const waits = waiting.map((each) => each.user_id)
  return approvers.filter(({ user_id }) => passed.includes(user_id) && !waits.includes(user_id))
}

/**
 * Those who approve it are others now, or some of them have gone. Where one is enough, a record stays with those for whom
 * it waits while some of them are left. Where all have to pass it, it waits for those of today who haven't. With nobody
 * left the administrator decides, whoever has passed it: a setting books nothing by itself.
 */
export function withoutGone(book: Book, kind: Kind, record: Chooser, approval: Approval): Approval {
  const { revocation, waiting, approvers } = approval
  const today = chosenNow(book, kind, record, approval)
  const left = (of: Approver[]) =>
    stillThere(book, of).filter(
      ({ user_id }) => !today || today.approvers.some((each) => each.user_id === user_id),
    )
  const others = today ?? byAdministrator(book)
  if (revocation) {
    const asked = left(revocation.approvers ?? approvers)
    return { ...approval, revocation: { ...revocation, approvers: asked.length ? asked : others.approvers } }
  }
  if (!waiting.length) return approval
  if (!today || today.one) {
    const rest = left(waiting)
    // Whoever is left decides by today's rule.
    const rule = today && { one: true, in_order: false }
    return rest.length
      ? { ...approval, ...rule, waiting: rest }
      : { ...approval, ...others, waiting: others.approvers }
  }
  const agreed = agreedOn(approval)
  const needed = stillNeeded(today.approvers, agreed)
  if (needed.length) return { ...approval, ...today, waiting: needed, agreed }
  const last = byAdministrator(book)
  return { ...approval, ...last, waiting: last.approvers, agreed }
}

/** Who may decide now: the first in an ordered chain (with the others of its group), else all who wait. */
function current({ waiting, in_order }: Approval): Approver[] {
  const [first] = waiting
  if (!in_order || !first) return waiting
  const group = first.audit_user_group_id
  return group ? waiting.filter((each) => each.audit_user_group_id === group) : [first]
}
export const mayDecide = (approval: Approval | undefined, user: number) =>
  !!approval && current(approval).some((each) => each.user_id === user)
export const approves = ({ approvers }: Approval, user: number) =>
  approvers.some((each) => each.user_id === user)
const revokers = ({ revocation, approvers }: Approval) => revocation?.approvers ?? approvers
export const mayDecideRevocation = (approval: Approval | undefined, user: number) =>
  !!approval?.revocation && revokers(approval).some((each) => each.user_id === user)

/** Whom a record waits for: those who may decide now, and those whose turn comes later. */
export function awaited(kind: Kind, status: number, approval: Approval | undefined) {
  if (!approval) return []
  const waits = (code: number, users: Approver[], now: Approver[]) =>
    users.map(({ user_id }) => ({ code, user_id, now: now.some((each) => each.user_id === user_id) ? 1 : 0 }))
  if (status === 1) return waits(kind.approval, approval.waiting, current(approval))
  return approval.revocation ? waits(kind.revocation, revokers(approval), revokers(approval)) : []
}

/** One approver's word. Gives the approval as it stands then, and the record's new audit_status. */
export function decide(approval: Approval | undefined, step: Step, pass: boolean): [Approval, number] {
  if (!approval || !mayDecide(approval, step.user_id)) refuse('您不是当前审核人')
  const steps = [...approval.steps, step]
  if (!pass) return [{ ...approval, steps, waiting: [], agreed: [] }, 2]
  const agreed = [...agreedOn(approval), ...approval.waiting.filter((each) => each.user_id === step.user_id)]
  const waiting = approval.one ? [] : stillNeeded(approval.waiting, agreed)
  return [{ ...approval, steps, waiting, agreed }, waiting.length ? 1 : 3]
}

/** The trail of a record as its detail page shows it; whoever wants it back waits for its approvers again. */
export function trail(approval?: Approval) {
  const { in_order, steps = [], revocation, approvers, waiting } = approval ?? {}
  const step_name = revocation ? '撤销' : '审核'
  return {
    audit_in_order: in_order ? 1 : 0,
    audithistory_list: steps.map((step) => ({
      ...step,
      step_name: step.operate_command.includes('撤销') ? '撤销' : '审核',
    })),
    unaudit_list: ((revocation ? (revocation.approvers ?? approvers) : waiting) ?? []).map(
      ({ user_id, user_name }) => ({
        user_id,
        audit_name: user_name,
        step_name,
      }),
    ),
    /** 1: its revocation awaits a decision; 2: that was refused, and nothing has happened since. */
    revoke_status: revocation ? 1 : steps.at(-1)?.operate_command === '撤销驳回' ? 2 : 0,
  }
}

export const statusText = ({ audit_status }: Pick<Standing, 'audit_status'>) =>
  ['草稿', '待审核', '审核驳回', '已审核'][audit_status] ?? ''
