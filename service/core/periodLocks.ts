import type { Book } from './book'
import { sql } from './database'
import { int, date, text } from './fields'
import { columnValue, defineKind, type Kind } from './kind'
import { refuse } from './refusal'

/**
 * A period lock (封账): nobody can add, change or delete bills dated before its day (type 1), or bills of its project
 * (type 2). The stored kind is 'seal'.
 */
export const periodLock = defineKind(
  'seal',
  {
    type: int,
    date,
    project_id: int,
    project_name: text,
    user_name: text,
    remark: text,
  },
  { title: '封账', dataset: false },
)

/** The values of a period lock's `type`. */
export const periodLockTypes = { date: 1, project: 2 }

/**
 * SQL condition: whether a period lock, joined as `seals`, locks a record, joined as `each`. For a part of another record,
 * that record is joined as `whole`: its date and project count where the part has none.
 */
export const lockCondition = `seals.book = each.book and seals.kind = 'seal' and seals.deleted = 0
  and case seals.fields ->> '$.type'
    when ${periodLockTypes.date} then coalesce(nullif(each.date, ''), nullif(whole.date, '')) < seals.fields ->> '$.date'
    else coalesce(nullif(each.project_id, 0), whole.project_id) = seals.fields ->> '$.project_id' end`

/** Throws a refusal if a record can't be added, changed or deleted, because its period or project is locked. */
export function requireNoPeriodLock(book: Book, kind: Kind, record: object): void {
  const message = findPeriodLock(book, kind, record)
  if (message) refuse(message)
}

/** Returns the message of the period lock that prevents changes of a record. Undefined if there is none. */
export function findPeriodLock(book: Book, kind: Kind, record: object): string | undefined {
  // Each save checks several times, and most books have no locks.
  const anyLock = sql(
    book.db,
    "select 1 from records where book = ? and kind = 'seal' and deleted = 0 limit 1",
  )
  if (!anyLock.get(book.id)) return
  const parent = book.parentOrSelf(kind, record)
  if (!kind.hasPeriodLocks && !parent.kind.hasPeriodLocks) return
  const dateAndProject = (of: Kind, each: object) => [
    columnValue(of, each, 'date'),
    columnValue(of, each, 'project_id'),
  ]
  const findLock = sql(
    book.db,
    `with each (book, date, project_id) as (values (?, ?, ?)), whole (date, project_id) as (values (?, ?))
     select seals.fields from each, whole, records seals where ${lockCondition} limit 1`,
  ).pluck()
  const fields = findLock.get(
    book.id,
    ...dateAndProject(kind, record),
    ...dateAndProject(parent.kind, parent.record),
  ) as string
  if (!fields) return
  return periodLockMessage(fields)
}

/** Returns a message that bills can't be changed because of a period lock. `fields` are the stored fields of the lock. */
export function periodLockMessage(fields: string): string {
  const { type, date, project_name } = JSON.parse(fields)
  const lockedBills = type === periodLockTypes.date ? `${date}之前的账单` : `项目“${project_name}”的账单`
  return `${lockedBills}已封账,请先在“我的-封账-封账记录”中撤销`
}
