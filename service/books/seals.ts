import type { Book } from './book'
import { sql } from './database'
import { code, date, text } from './fields'
import { inColumn, kind, type Kind } from './kind'
import { refuse } from './refusal'

/** Closes a book against change: every bill dated before a day (type 1), or every bill of a project (type 2). */
export const seal = kind(
  'seal',
  {
    type: code,
    date,
    project_id: code,
    project_name: text,
    user_name: text,
    remark: text,
  },
  { title: '封账', data: false },
)

/** What a seal closes: all that is older than a day, or what belongs to a project. */
export const sealTypes = { date: 1, project: 2 }

/**
 * Whether one of its book's seals, a row called `seals`, holds a record called `each`. What that lacks it has from the record
 * that it is a part of, called `whole`.
 */
export const isHeld = `seals.book = each.book and seals.kind = 'seal' and seals.deleted = 0
  and case seals.fields ->> '$.type'
    when ${sealTypes.date} then coalesce(nullif(each.date, ''), nullif(whole.date, '')) < seals.fields ->> '$.date'
    else coalesce(nullif(each.project_id, 0), whole.project_id) = seals.fields ->> '$.project_id' end`

/** Refuses a change of a bill that is sealed. */
export function respectSeals(book: Book, kind: Kind, record: object): void {
  const some = sql(book.db, "select 1 from records where book = ? and kind = 'seal' and deleted = 0 limit 1")
  if (!some.get(book.id)) return // as in most books, and each save asks several times
  const whole = book.ruling(kind, record)
  if (!kind.sealed && !whole.kind.sealed) return
  const placeOf = (of: Kind, each: object) => [inColumn(of, each, 'date'), inColumn(of, each, 'project_id')]
  const held = sql(
    book.db,
    `with each (book, date, project_id) as (values (?, ?, ?)), whole (date, project_id) as (values (?, ?))
     select seals.fields from each, whole, records seals where ${isHeld} limit 1`,
  ).pluck()
  const fields = held.get(book.id, ...placeOf(kind, record), ...placeOf(whole.kind, whole.record)) as string
  if (!fields) return
  const { type, date } = JSON.parse(fields)
  refuse(
    type === sealTypes.date
      ? `${date}之前的账单已封账,不能添加、修改或删除`
      : '该项目已封账,不能添加、修改或删除关联账单',
  )
}
