import { type Book, parsePage } from '../../core'
import { recordNames } from '../../core/links'
import type { Page } from '../../core/query'

interface SumQuery<Name extends string> {
  measures: Record<Name, 'yuan' | 'units'>
  order: string
  values: Record<string, string | number | null>
  page: Page
}

/**
 * Returns one page of totals from a ledger, with a row for each counterparty, product or other record.
 *
 * Parameters:
 * - `sumsSql`: an SQL query. Its column `groupKey` contains the record's id (0 for none), its other columns the totals.
 * - `measures`: the columns with totals, each with its unit, such as `{ open: 'yuan', sold: 'units' }`.
 * - `order`: SQL order of the rows, such as 'open desc'. The row without a record comes last.
 * - `values`: values of the named parameters in `sumsSql`.
 * - `page`: the request fields that select the page.
 *
 * Result:
 * - `rows`: the totals on this page, each row with the record's `name`.
 * - `all`: the totals of all pages together.
 * - `count`: the number of rows on all pages.
 */
export function listLedgerSums<Name extends string>(
  book: Book,
  sumsSql: string,
  { measures, order, values, page }: SumQuery<Name>,
): {
  rows: ({ groupKey: number; name: string } & Record<Name, number>)[]
  all: Record<Name, number>
  count: number
} {
  // The SQL functions `yuan` and `units` convert the integers of the ledger.
  const columns = Object.entries(measures) as [name: Name, convert: string][]
  const { size, offset } = parsePage(page)
  type Row = { groupKey: number | null; count: number } & Record<Name, number>
  const totalsSql = columns.map(([name]) => `total(${name}) as all_${name}`).join(', ')
  const convertedColumnsSql = columns
    .map(([name, convert]) => `${convert}(${name}) as ${name}, ${convert}(all_${name}) as all_${name}`)
    .join(', ')
  // The left join returns the totals even if the page has no rows. Then `groupKey` is null.
  const result = book.query<Row>(
    `with sums as materialized (${sumsSql})
     select groupKey, count, ${convertedColumnsSql}
     from (select count(*) as count, ${totalsSql} from sums)
       left join (select * from sums order by groupKey = 0, ${order}, groupKey limit @size offset @offset) on true`,
    { ...values, size, offset },
  )
  const rows = result.filter(({ groupKey }) => groupKey !== null) as (Row & { groupKey: number })[]
  const names = recordNames(
    book,
    rows.map(({ groupKey }) => groupKey),
  )
  const [first] = result as unknown as [Record<string, number>]
  return {
    rows: rows.map((row) => ({ ...row, name: names.get(row.groupKey) || '未填写' })),
    all: Object.fromEntries(columns.map(([name]) => [name, first[`all_${name}`]])) as Record<Name, number>,
    count: first.count!,
  }
}
