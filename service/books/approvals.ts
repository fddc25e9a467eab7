import { isDeepStrictEqual } from 'node:util'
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
  /** The groups that it was said for, each as it approves in a department or project, or everywhere. */
  groups?: string[]
}
/** What its approvers have said on a record. Who has to pass it now follows from that, and from the settings of today. */
export interface Verdicts {
  steps: Step[]
  /** How many of them came before it was last saved or reopened: these words count no more. */
  past: number
  /** As it was when it last stood, or when somebody first decided on it: those who know it stay asked. */
  home?: Chooser
  /** Whoever wants it back, though it was approved. */
  revocation?: Step
}
/** The same with those whom today's settings name for it. */
export interface Approval extends Verdicts {
  approvers: Approver[]
  /** Whose word is missing, and who of them may say it now. */
  waiting: Approver[]
  now: Approver[]
  in_order: boolean
}
type Chooser = Record<string, unknown>

/** What of a record its approvers are chosen by. */
export const chooserOf = ({ template = '' }: Kind, record: Record<string, unknown>): Chooser => ({
  department_id: record.department_id,
  project_id: record.project_id,
  ...(template && { [template]: record[template] }),
})

interface Chosen {
  /** The department or project whose own approvers they are; 0 for those of the whole book. */
  place: number
  approvers: Approver[]
  /** With those who have gone: what they have said counts. */
  named: Approver[]
  one: boolean
  in_order: boolean
}

/** Who approves a record by the settings of today; nothing when nobody is set to. */
function chosen(book: Book, kind: Kind, record: Chooser): Chosen | undefined {
  const module_id = Number(kind.template && record[kind.template]) || 0
  const setting = book.first(auditSetting, { workflow_type: kind.approval, module_id })
  if (!setting) return
  let { audit_user_list: users, is_one_approve, is_audit_by_group, audit_in_order } = setting
  let place = 0
  if (setting.audit_mode === 2) {
    const byProject = setting.audit_type === 2
    const id = byProject ? record.project_id : record.department_id
    const list = byProject ? setting.project_audit_user_list : setting.dept_audit_user_list
    const entry = list.find((each) => each.item_id === id)
    if (!entry && id) return
    // What belongs to none of them is up to those who approve for the whole company.
    if (entry) {
      users = entry.user_list
      place = entry.item_id
      if (setting.is_deptproject_alone === 1) ({ is_one_approve, is_audit_by_group, audit_in_order } = entry)
    }
  }
  const named = users.filter((user) => user.user_id > 0)
  if (!named.length) return
  // Nothing waits for somebody who has gone: where nobody is left, the administrator decides.
  const there = stillThere(book, named)
  if (!there.length) return byAdministrator(book)
  const grouped = (users: Approver[]) =>
    users.map((user) => (is_audit_by_group === 1 ? user : { ...user, audit_user_group_id: 0 }))
  const one = is_one_approve !== 2
  const in_order = !one && audit_in_order === 1
  return { place, approvers: grouped(there), named: grouped(named), one, in_order }
}

/** Those of some approvers who can still decide: who sign in, and open this book. They go by their own names. */
function stillThere(book: Book, approvers: Approver[]): Approver[] {
  const people = peopleOf(
    book,
    approvers.map((each) => each.user_id),
  )
  if (!people) return approvers
  return approvers.flatMap((approver) => {
    const person = people.find(({ id, opens }) => id === approver.user_id && opens)
    return person ? [{ ...approver, user_name: person.name }] : []
  })
}

interface Person {
  id: number
  name: string
  user_type: number
  /** What he may do in the book, as text: his own rights, or those of his role. */
  rights: string | null
  /** Whether he still signs in, and has any. */
  opens: number
}
const known = new WeakMap<Book, Person[]>()
/** The accounts of the company that a book belongs to, the founder's first: all of them, or some at least. */
export const peopleOf = (book: Book, ids?: number[]): Person[] | undefined =>
  known.get(book) ??
  (book.company
    ? book.ask<Person>(
        `select *, is_lock <> 1 and (user_type = 1 or rights is not null) as opens from (
         select person.id, ${calledAs('person')} as name,
           person.fields ->> ${path(user, 'user_type')} as user_type, person.fields ->> ${path(user, 'is_lock')} as is_lock,
           iif(@byRole, role.fields, person.fields) ->> ('$.rights."' || cast(@book as integer) || '"') as rights
         from records person left join records role on role.id = person.fields ->> ${path(user, 'role_id')} and role.kind = 'role'
         where person.book = @company and person.kind = 'user' and person.deleted = 0
           ${ids ? 'and person.id in (select value from json_each(@ids))' : ''}) order by id`,
        {
          company: book.company,
          byRole: book.settings.user_manage_mode === 1 ? 0 : 1,
          ids: JSON.stringify(ids ?? []),
        },
      )
    : undefined)

/** Takes a step with many records that changes no account: who a book's people are is asked once. */
export function knowingPeople(book: Book, step: () => void): void {
  const people = peopleOf(book)
  if (people) known.set(book, people)
  try {
    step()
  } finally {
    known.delete(book)
  }
}

const byAdministrator = (book: Book): Chosen => {
  const administrator = peopleOf(book)?.find(({ user_type }) => user_type === 1)
  const approvers = administrator
    ? [{ user_id: administrator.id, user_name: administrator.name, audit_user_group_id: 0 }]
    : []
  return { place: 0, approvers, named: approvers, one: true, in_order: false }
}

const noVerdicts: Verdicts = { steps: [], past: 0 }

/** Whose word a record needs: that of those set for it as it is, and as it was when somebody first decided on it. */
const rulesFor = (book: Book, kind: Kind, record: Chooser, { home }: Verdicts): Chosen[] => {
  const now = chooserOf(kind, record)
  return (home && !isDeepStrictEqual(home, now) ? [home, now] : [now]).flatMap(
    (each) => chosen(book, kind, each) ?? [],
  )
}

/** The rules found for what is being saved: whoever writes that and tells of it asks for the same. */
const foundFor = new WeakMap<Verdicts, Chosen[]>()

/**
 * The approval that a record has to pass as it is saved, or nothing when nobody is set to approve it. A form, which is
 * filed to be approved, and what was decided on before, never stand without anybody's word.
 */
export function approvalOf(
  book: Book,
  kind: Kind,
  record: Chooser,
  before = noVerdicts,
): Verdicts | undefined {
  const { steps, home } = before
  const rules = rulesFor(book, kind, record, before)
  if (!kind.template && !home && !rules.length) return
  const verdicts = { steps, past: steps.length, home }
  foundFor.set(verdicts, rules)
  return verdicts
}

/** Who has to pass a record by now. Where nobody is set any more, or all have passed it, that is the administrator. */
export function asked(book: Book, kind: Kind, record: Chooser, verdicts: Verdicts): Approval {
  const found = foundFor.get(verdicts) ?? rulesFor(book, kind, record, verdicts)
  const rules = found.length ? found : [byAdministrator(book)]
  const words = verdicts.steps.slice(verdicts.past)
  const missing = rules.map((rule) => ({ ...rule, approvers: stillNeeded(rule, words) }))
  const [approvers, waiting, now] = [
    rules.flatMap((rule) => rule.approvers),
    missing.flatMap((rule) => rule.approvers),
    missing.flatMap(first),
  ].map((users) => [...new Map(users.map((user) => [user.user_id, user])).values()])
  const in_order = rules.some((rule) => rule.in_order)
  const all = { ...verdicts, approvers: approvers!, in_order }
  if (record.audit_status !== 1) return { ...all, waiting: [], now: [] }
  if (waiting!.length) return { ...all, waiting: waiting!, now: now! }
  // A setting books nothing: somebody else has the last word.
  const others = approvers!.filter((each) => !hasSpoken(each, words))
  const last = others.length ? others : byAdministrator(book).approvers
  return { ...all, waiting: last, now: last }
}

const hasSpoken = ({ user_id }: Approver, words: Step[]) => words.some((word) => word.user_id === user_id)
const groupOf = ({ place }: Chosen, { audit_user_group_id: group }: Approver) =>
  group ? [`${place} ${group}`] : []

/**
 * Those of a rule whose word is missing: one speaks for his group, or for all where one is enough. That holds when he has
 * gone since, or belongs to another group.
 */
function stillNeeded(rule: Chosen, words: Step[]): Approver[] {
  const done = rule.named.filter((each) => hasSpoken(each, words))
  if (rule.one && done.length) return []
  const groups = new Set([
    ...done.flatMap((each) => groupOf(rule, each)),
    ...words.flatMap((word) => word.groups ?? []),
  ])
  return rule.approvers.filter(
    (each) => !hasSpoken(each, words) && !groupOf(rule, each).some((group) => groups.has(group)),
  )
}

/** Who may decide now: the first in an ordered chain (with the others of its group), else all who wait. */
function first({ approvers, in_order }: Chosen): Approver[] {
  const [next] = approvers
  if (!in_order || !next) return approvers
  const group = next.audit_user_group_id
  return group ? approvers.filter((each) => each.audit_user_group_id === group) : [next]
}

const isAmong = (users: Approver[] | undefined, user: number) =>
  !!users?.some((each) => each.user_id === user)
export const mayDecide = (approval: Approval | undefined, user: number) => isAmong(approval?.now, user)
export const approves = ({ approvers }: Approval, user: number) => isAmong(approvers, user)
export const mayDecideRevocation = (approval: Approval | undefined, user: number) =>
  !!approval?.revocation && approves(approval, user)

/** Whom a record waits for: those who may decide now, and those whose turn comes later. */
export function awaited(book: Book, kind: Kind, record: Standing, verdicts: Verdicts | undefined) {
  const isNew = record.audit_status === 1
  if (!verdicts || record.is_recyclebin || !(isNew || verdicts.revocation)) return []
  const { approvers, waiting, now } = asked(book, kind, record as never, verdicts)
  const code = isNew ? kind.approval : kind.revocation
  const [all, able] = isNew ? [waiting, now] : [approvers, approvers]
  return all.map(({ user_id }) => ({ code, user_id, now: isAmong(able, user_id) ? 1 : 0 }))
}

/** One approver's word. Gives the verdicts by then, and the record's new audit_status. */
export function decide(
  book: Book,
  kind: Kind,
  record: Chooser,
  approval: Approval | undefined,
  step: Step,
  pass: boolean,
): [Verdicts, number] {
  if (!approval || !mayDecide(approval, step.user_id)) refuse('您不是当前审核人')
  const place = chooserOf(kind, record)
  const rules = rulesFor(book, kind, record, approval)
  const groups = rules.flatMap((rule) =>
    rule.approvers.flatMap((each) => (each.user_id === step.user_id ? groupOf(rule, each) : [])),
  )
  const verdicts = { ...approval, steps: [...approval.steps, { ...step, groups }] }
  const words = verdicts.steps.slice(verdicts.past)
  const stands = pass && rules.every((rule) => !stillNeeded(rule, words).length)
  return [{ ...verdicts, home: stands ? place : (verdicts.home ?? place) }, !pass ? 2 : stands ? 3 : 1]
}

/** The trail of a record as its detail page shows it; whoever wants it back waits for its approvers again. */
export function trail(approval?: Approval) {
  const { in_order, steps = [], revocation, approvers, waiting } = approval ?? {}
  const step_name = revocation ? '撤销' : '审核'
  return {
    audit_in_order: in_order ? 1 : 0,
    audithistory_list: steps.map(({ groups: _, ...step }) => ({
      ...step,
      step_name: step.operate_command.includes('撤销') ? '撤销' : '审核',
    })),
    unaudit_list: ((revocation ? approvers : waiting) ?? []).map(({ user_id, user_name }) => ({
      user_id,
      audit_name: user_name,
      step_name,
    })),
    /** 1: its revocation awaits a decision; 2: that was refused, and nothing has happened since. */
    revoke_status: revocation ? 1 : steps.at(-1)?.operate_command === '撤销驳回' ? 2 : 0,
  }
}

export const statusText = ({ audit_status }: Pick<Standing, 'audit_status'>) =>
  ['草稿', '待审核', '审核驳回', '已审核'][audit_status] ?? ''
