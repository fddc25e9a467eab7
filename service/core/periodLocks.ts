import { auditStatuses } from '../../src/shared/approvals'
import type { Book } from './book'
import { sql } from './database'
import { int, date, text } from './fields'
import { columnValue, defineKind, kinds, titleOf, type Kind } from './kind'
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
  const { type, date } = JSON.parse(fields)
  return type === periodLockTypes.date
    ? `${date}之前的账单已封账,不能添加、修改或删除`
    : '该项目已封账,不能添加、修改或删除关联账单'
}

/**
 * Counts the records that await approval although their period or project is locked. They can be neither approved nor
 * changed. Returns the counts by title, such as '收入账单'. A record and those that it owns count as one.
 */
export function countLockedPendingRecords({ withHiddenRecords }: Book): Map<string, number> {
  const kindsWithLocks = [...kinds.values()].filter((kind) => kind.hasPeriodLocks).map(({ name }) => name)
  const variantFields = Object.fromEntries([...kinds.values()].map((kind) => [kind.name, kind.variantField]))
  const rows = withHiddenRecords.query<{ kind: string; variant: unknown; count: number }>(
    `select kind, variant, count(*) as count from (
       select distinct pending.id, pending.kind, pending.fields ->> (@variantFields ->> pending.kind) as variant
       from records each left join records whole on whole.id = each.owner_id join records seals on ${lockCondition}
         join records pending on pending.id = coalesce(whole.id, each.id)
       where each.book = @book and each.audit_status = ${auditStatuses.pending} and each.deleted = 0
         and each.kind in (select value from json_each(@kindsWithLocks)))
     group by kind, variant order by count desc`,
    { kindsWithLocks: JSON.stringify(kindsWithLocks), variantFields: JSON.stringify(variantFields) },
  )
  const countsByTitle = new Map<string, number>()
  for (const { kind: kindName, variant, count } of rows) {
    const kind = kinds.get(kindName)!
    const title = titleOf(kind, { [kind.variantField ?? '']: variant })
    countsByTitle.set(title, (countsByTitle.get(title) ?? 0) + count)
  }
  return countsByTitle
}
