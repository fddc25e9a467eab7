import { type Book, type Kind, type RequestFields, customFieldValues, refuse } from '../../core'
import type { Shape } from '../../core/fields'
import type { Filter } from '../../core/query'
import { type CustomField, customField } from './customFields'

/** Answers of a record by `customFieldKey`. */
export type CustomFieldValues = Record<string, string>
interface RecordWithCustomFields {
  id: number
  answers: CustomFieldValues
}

/** Returns the name under which requests and records contain the answer to a custom field: `cf_` and its id. */
export const customFieldKey = ({ id }: CustomField) => `cf_${id}`
/** Returns the custom fields of the company in their order, or those that match a keyword. */
export const listCustomFields = (book: Book, keyword?: string) =>
  book.all(customField, { keyword, order: 'sort_id' })

/** Returns whether any record that isn't deleted has a value in this custom field. */
export const hasCustomFieldValues = (book: Book, field: CustomField): boolean =>
  book.withHiddenRecords.query(
    `select 1 from records where book = @book and deleted = 0 and answers ->> @name <> '' limit 1`,
    { name: customFieldKey(field) },
  ).length > 0

/**
 * Returns a function that formats the custom field values of a record for replies. Create the function before a loop over
 * records, not inside.
 * - `attribute`: one text for lists.
 * - `attribute_list`: titles and values for detail pages.
 *
 *     const formatCustomFields = createCustomFieldFormatter(book)
 *     return { IncomeList: rows.map((bill) => ({ ...bill, ...formatCustomFields(bill) })) }
 */
export function createCustomFieldFormatter(book: Book) {
  const fields = listCustomFields(book)
  return ({ answers }: Pick<RecordWithCustomFields, 'answers'>) => {
    const answered = fields.filter((field) => answers[customFieldKey(field)])
    return {
      // Some lists render this text as HTML, so that answers must not contain tags.
      attribute: answered
        .filter(({ is_showlist }) => is_showlist === 1)
        .map((field) => `${field.field_title}:${answers[customFieldKey(field)]}`.replaceAll('<', '＜'))
        .join(' '),
      attribute_list: answered.map((field) => ({
        field_title: field.field_title,
        field_value: answers[customFieldKey(field)]!,
      })),
    }
  }
}

/**
 * Returns the sums of the numeric custom fields, over all records that match `filter`. Sums of 0 are left out. Each sum is
 * an object `{ field_title, field_value }`.
 */
export function sumCustomFields<S extends Shape>(book: Book, kind: Kind<S>, filter: Filter<S>) {
  const numberFields = listCustomFields(book).filter(
    ({ control_type, is_num }) => control_type === 'single-text' && is_num === 1,
  )
  if (!numberFields.length) return []
  const pathOf = (field: CustomField) => `answers.${customFieldKey(field)}`
  const sumsByPath: Record<string, number> = book.totals(kind, filter, ...numberFields.map(pathOf))
  return numberFields
    .map((field) => ({ field_title: field.field_title, field_value: sumsByPath[pathOf(field)]! }))
    .filter(({ field_value }) => field_value)
}

/** Returns the sums of `sumCustomFields` as one text, for the line above a list. '' if there are none. */
export const formatCustomFieldSums = <S extends Shape>(
  book: Book,
  kind: Kind<S>,
  filter: Filter<S>,
): string =>
  sumCustomFields(book, kind, filter)
    .map(({ field_title, field_value }) => `${field_title}合计:${field_value}`)
    .join(' ')

/**
 * Returns the custom field values of a request, to store them in the field `answers` of several records. These records may
 * have the same value even in a unique field.
 * - `groupId`: the same number for all these records: the id of one of them, or a new number from `book.nextId()`.
 */
export const sharedCustomFieldValues = (request: object, groupId: number): CustomFieldValues => ({
  ...customFieldValues.fromRequest!(request as RequestFields),
  entered: `${groupId}`,
})

/**
 * Refuses a record if another record of its kind has the same value in a unique custom field. Call it after the record
 * was saved.
 */
export function requireUniqueCustomFields(
  book: Book,
  kind: Kind,
  { id, answers }: RecordWithCustomFields,
): void {
  for (const field of listCustomFields(book)) {
    const value = answers[customFieldKey(field)]
    // A field that was changed from text to options keeps `is_unique`, which no longer counts.
    if (field.control_type !== 'single-text' || field.is_unique !== 1 || !value) continue
    // Records that were entered together have the same `entered` and may have the same value.
    const [duplicate] = book.withHiddenRecords.query(
      `select 1 from records where book = @book and kind = @kind and deleted = 0
         and answers ->> @name = @value and coalesce(answers ->> 'entered', id || '') <> @entered limit 1`,
      { kind: kind.name, name: customFieldKey(field), value, entered: answers.entered ?? `${id}` },
    )
    if (duplicate) refuse(`${field.field_title}不能重复,"${value}"已存在`)
  }
}
