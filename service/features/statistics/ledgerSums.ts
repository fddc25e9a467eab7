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
 * - `sumsSql`: an SQL query. Its column `of` contains the record's id (0 for none), its other columns the totals.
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
  rows: ({ of: number; name: string } & Record<Name, number>)[]
  all: Record<Name, number>
  count: number
} {
  const columns = Object.entries(measures) as [Name, string][]
  const { size, offset } = parsePage(page)
  type Row = { of: number | null; count: number } & Record<Name, number>
  const result = book.query<Row>(
    `with sums as materialized (${sumsSql})
     select of, count, ${columns.map(([name, convert]) => `${convert}(${name}) as ${name}, ${convert}(all_${name}) as all_${name}`).join(', ')}
     from (select count(*) as count, ${columns.map(([name]) => `total(${name}) as all_${name}`).join(', ')} from sums)
       left join (select * from sums order by of = 0, ${order}, of limit @size offset @offset) on true`,
    { ...values, size, offset },
  )
  const rows = result.filter(({ of }) => of !== null) as (Row & { of: number })[]
  const names = recordNames(
    book,
    rows.map(({ of }) => of),
  )
  const [first] = result as unknown as [Record<string, number>]
  return {
    rows: rows.map((row) => ({ ...row, name: names.get(row.of) || '未填写' })),
    all: Object.fromEntries(columns.map(([name]) => [name, first[`all_${name}`]])) as Record<Name, number>,
    count: first.count!,
  }
}
