import { type Book, parsePage } from '../../core'
import { recordNames } from '../../core/links'
import type { Page } from '../../core/query'

interface Asked<Name extends string> {
  /** How the whole numbers of each column are read. */
  measures: Record<Name, 'yuan' | 'units'>
  /** An order of its columns; what belongs to nothing comes last. */
  order: string
  values: Record<string, string | number | null>
  page: Page
}

/**
 * One page of a ledger's sums by what they belong to, with its name, and what all of them come to. `sums` is a question that
 * gives the column `of`, and whole numbers under the names of the measures.
 */
export function pageOf<Name extends string>(
  book: Book,
  sums: string,
  { measures, order, values, page }: Asked<Name>,
): {
  rows: ({ of: number; name: string } & Record<Name, number>)[]
  all: Record<Name, number>
  count: number
} {
  const columns = Object.entries(measures) as [Name, string][]
  const { size, offset } = parsePage(page)
  type Row = { of: number | null; count: number } & Record<Name, number>
  const found = book.query<Row>(
    `with sums as materialized (${sums})
     select of, count, ${columns.map(([name, read]) => `${read}(${name}) as ${name}, ${read}(all_${name}) as all_${name}`).join(', ')}
     from (select count(*) as count, ${columns.map(([name]) => `total(${name}) as all_${name}`).join(', ')} from sums)
       left join (select * from sums order by of = 0, ${order}, of limit @size offset @offset) on true`,
    { ...values, size, offset },
  )
  const rows = found.filter(({ of }) => of !== null) as (Row & { of: number })[]
  const names = recordNames(
    book,
    rows.map(({ of }) => of),
  )
  const [first] = found as unknown as [Record<string, number>]
  return {
    rows: rows.map((row) => ({ ...row, name: names.get(row.of) || '未填写' })),
    all: Object.fromEntries(columns.map(([name]) => [name, first[`all_${name}`]])) as Record<Name, number>,
    count: first.count!,
  }
}
