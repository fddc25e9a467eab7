import { type Book, type Kind, refuse } from '../../books'
import type { Shape } from '../../books/fields'
import type { Selection } from '../../books/query'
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

/** What the numbers typed into a list's records add up to, for the line above its rows. */
export function answerTotals<S extends Shape>(book: Book, kind: Kind<S>, query: Selection<S>): string {
  const numbers = all(book).filter(
    ({ control_type, is_num }) => control_type === 'single-text' && is_num === 1,
  )
  if (!numbers.length) return ''
  const sums: Record<string, number> = book.total(
    kind,
    query,
    ...numbers.map((field) => `answers.${key(field)}`),
  )
  return numbers
    .map((field) => ({ title: field.field_title, sum: sums[`answers.${key(field)}`] }))
    .filter(({ sum }) => sum)
    .map(({ title, sum }) => `${title}合计:${sum}`)
    .join(' ')
}

/** Refuses a record just saved that repeats an answer which may be given only once; the save is undone with it. */
export function checkAnswers(book: Book, kind: Kind, { id, answers }: Answered): void {
  for (const field of all(book)) {
    const value = answers[key(field)]
    if (field.is_unique !== 1 || !value) continue
    const [other] = book.whole.ask(
      `select 1 from records where book = @book and kind = @kind and deleted = 0 and id <> @id
         and answers ->> @name = @value limit 1`,
      { kind: kind.name, id, name: key(field), value },
    )
    if (other) refuse(`${field.field_title}不能重复,"${value}"已存在`)
  }
}
