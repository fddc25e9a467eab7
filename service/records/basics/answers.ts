import { type Book, type Kind, type RequestFields, customFieldValues, refuse } from '../../core'
import type { Shape } from '../../core/fields'
import type { Filter } from '../../core/query'
import { type Attribute, attribute } from './attributes'

export type Answers = Record<string, string>
interface Answered {
  id: number
  answers: Answers
}

export const key = ({ id }: Attribute) => `cf_${id}`
export const all = (book: Book, keyword?: string) => book.all(attribute, { keyword, order: 'sort_id' })

/**
 * What a reply tells of the answers that a record holds: a text for lists, titles and values for its detail.
 *
 *     const answersOf = answered(book)
 *     return { IncomeList: rows.map((bill) => ({ ...bill, ...answersOf(bill) })) }
 */
export function answered(book: Book) {
  const fields = all(book)
  return ({ answers }: Pick<Answered, 'answers'>) => {
    const given = fields.filter((field) => answers[key(field)])
    return {
      // Some rows show it as rich text, others as it is: neither may take an answer for markup.
      attribute: given
        .filter(({ is_showlist }) => is_showlist === 1)
        .map((field) => `${field.field_title}:${answers[key(field)]}`.replaceAll('<', '＜'))
        .join(' '),
      attribute_list: given.map((field) => ({
        field_title: field.field_title,
        field_value: answers[key(field)]!,
      })),
    }
  }
}

/** What the numbers typed into some records add up to, field by field: none where the company has no such field. */
export function answerSums<S extends Shape>(book: Book, kind: Kind<S>, query: Filter<S>) {
  const numbers = all(book).filter(
    ({ control_type, is_num }) => control_type === 'single-text' && is_num === 1,
  )
  if (!numbers.length) return []
  const sums: Record<string, number> = book.totals(
    kind,
    query,
    ...numbers.map((field) => `answers.${key(field)}`),
  )
  return numbers
    .map((field) => ({ field_title: field.field_title, field_value: sums[`answers.${key(field)}`]! }))
    .filter(({ field_value }) => field_value)
}

/** The same for the line above a list's rows. */
export const answerTotals = <S extends Shape>(book: Book, kind: Kind<S>, query: Filter<S>): string =>
  answerSums(book, kind, query)
    .map(({ field_title, field_value }) => `${field_title}合计:${field_value}`)
    .join(' ')

/**
 * The answers of a request, given once for several records: the parts of a split, the dates of a timed task. `entered` is a
 * number that they share and no others.
 */
export const sharedAnswers = (fields: object, entered: number): Answers => ({
  ...(customFieldValues.fromRequest!(fields as RequestFields) as Answers | undefined),
  entered: `${entered}`,
})

/** Refuses a record just saved that repeats an answer which may be given only once; the save is undone with it. */
export function checkAnswers(book: Book, kind: Kind, { id, answers }: Answered): void {
  for (const field of all(book)) {
    const value = answers[key(field)]
    // A choice keeps the switch of the line of text that it may have been once.
    if (field.control_type !== 'single-text' || field.is_unique !== 1 || !value) continue
    const [other] = book.unrestricted.query(
      `select 1 from records where book = @book and kind = @kind and deleted = 0
         and answers ->> @name = @value and coalesce(answers ->> 'entered', id || '') <> @entered limit 1`,
      { kind: kind.name, name: key(field), value, entered: answers.entered ?? `${id}` },
    )
    if (other) refuse(`${field.field_title}不能重复,"${value}"已存在`)
  }
}
