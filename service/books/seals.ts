import type { Book } from './book'
import { sql } from './database'
import { code, date, text } from './fields'
import { inColumn, kind, type Column, type Kind } from './kind'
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

/** Refuses a change of a bill that is sealed. A part has from the record that it belongs to what it lacks itself. */
export function respectSeals(book: Book, kind: Kind, record: object): void {
  const some = sql(book.db, "select 1 from records where book = ? and kind = 'seal' and deleted = 0 limit 1")
  if (!some.get(book.id)) return // as in most books, and each save asks several times
  const whole = book.ruling(kind, record)
  if (!kind.sealed && !whole.kind.sealed) return
  const of = (column: Column) => inColumn(kind, record, column) || inColumn(whole.kind, whole.record, column)
  const [day, project] = [String(of('date') || '9999').slice(0, 10), of('project_id')]
  for (const { type, date, project_id } of book.all(seal)) {
    if (type === 1 && day < date) refuse(`${date}之前的账单已封账,不能添加、修改或删除`)
    if (type === 2 && project_id === project) refuse('该项目已封账,不能添加、修改或删除关联账单')
  }
}
