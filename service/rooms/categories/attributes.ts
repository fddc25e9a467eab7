import { channels, filedUnder } from '../../../src/common/customFields'
import { type Actions, administrator, type Context, everybody } from '../../actions'
import { kinds, moduleOf, refuse, type Book, type Kind } from '../../books'
import type { Shape } from '../../books/fields'
import type { Selection } from '../../books/query'
import { attribute, type Attribute } from './attributeKind'

type Answers = Record<string, string>
interface Answered {
  id: number
  answers: Answers
}

const key = ({ id }: Attribute) => `cf_${id}`
const all = (book: Book, keyword?: string) => book.all(attribute, { keyword, order: 'sort_id' })

const isAsked = (field: Attribute, channel: number) =>
  channels.some((each) => each.channel === channel && field[each.usage] === 1)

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

/** The answers of a record of whatever kind, of the book or of the company, for those who may see it. */
function answersIn({ book, company, user, may }: Context, id: string | undefined): Answers {
  const [found] = book.ask<{ id: number; user_id: number; kind: string; fields: string }>(
    `select id, user_id, kind, fields from records where id = @id and book in (@book, @company)`,
    { id: Number(id) || 0, company: company.id },
  )
  if (!found) return {}
  const fields = JSON.parse(found.fields)
  const module = moduleOf(kinds.get(found.kind)!, fields)
  // A bill that an advance has paid is changed among the advances, too.
  const modules = fields.advance_type
    ? [module, 'prereceivable_list' as const, 'prepayable_list' as const]
    : [module]
  const sees = modules.some((each) => !each || may(`${each}.view`) || may(`${each}.edit`))
  if (!sees && !book.concerns(found, user.id)) return {}
  return fields.answers ?? {}
}

export const FinanceService: Actions = {
  GetAttributeForm: everybody(({ channel_id, channel_id2, data_id }, context) => {
    const asked = [channel_id, channel_id2].map(Number).filter(Boolean)
    const answers = answersIn(context, data_id)
    return {
      AttributeForm: all(context.book)
        .filter((field) => asked.some((channel) => isAsked(field, channel)))
        .map((field) => ({
          field_name: key(field),
          field_title: field.field_title,
          control_type: field.control_type,
          item_option_array: field.item_option
            .split(',')
            .filter(Boolean)
            .map((label) => ({ label, value: label })),
          is_required: field.is_required,
          is_num: field.is_num,
          field_value: answers[key(field)] ?? '',
        })),
    }
  }),

  GetAttributeList: everybody(({ channel_id, control_type, keyword }, { book }) => ({
    AttributeList: all(book, keyword)
      .filter((field) => !Number(channel_id) || isAsked(field, Number(channel_id)))
      .filter((field) => !control_type || field.control_type === control_type)
      .map(shown),
  })),

  GetAttributeInfo: everybody(({ field_id }, { book }) => ({
    AttributeInfo: shown(book.get(attribute, field_id)),
  })),

  SaveAttribute: administrator((fields, { book }) => {
    const saved = book.save(attribute, fields, fields.field_id)
    if (!saved.field_title) refuse('请输入属性名称')
    if (Number(fields.field_id) > 0 || channels.some(({ usage }) => saved[usage] === 1)) return
    // A new field that is switched on nowhere shows where it was made.
    const here = channels.filter(({ channel }) => filedUnder(channel) === saved.channel_id)
    book.patch(attribute, saved.id, Object.fromEntries(here.map(({ usage }) => [usage, 1])))
  }),

  DeleteAttribute: administrator(({ field_id, revision }, { book }) => {
    book.remove(attribute, field_id, { revision })
  }),
}

const shown = (field: Attribute) => ({ ...field, field_id: field.id })
