import type { Book } from './book'
import { formatAmount } from './fields'
import { type BaseRecord, type Kind, type StoredRecord, columnValue, kinds, linkColumns } from './kind'

/** A record that is linked to another one, by a reference or through a ledger. */
export interface LinkedRecord {
  kind: Kind
  record: StoredRecord<any>
  /** By how much one of the two has changed the other's balance in the ledger, and the flow code; 0 for references. */
  amount: number
  flow: number
}

/**
 * Returns the records that are linked to a record, newest first, as objects `{ kind, record, … }`. Leaves out records that
 * the user can't see. Deleted records are found only if this record itself is deleted.
 *
 * `columnOrLedger` is the type of link:
 * - A column with ids, such as 'owner_id': finds the records that point to this record, and the one that this record
 *   points to.
 * - A ledger, such as 'receivable': finds the records that have changed this record's balance, and the records whose
 *   balance this record has changed. `amount` is the change, in yuan.
 *
 * `kindNames`: only records of these kinds are returned, by default records of all kinds.
 *
 *     findLinked(book, bill, 'owner_id', 'sales')   // the sale that owns the bill
 *     findLinked(book, sale, 'owner_id')            // all records that the sale owns
 *     findLinked(book, debt, 'receivable')          // the records that have settled the debt, each with its `amount`
 */
export function findLinked(
  book: Book,
  { id, is_recyclebin: deleted }: Pick<BaseRecord, 'id' | 'is_recyclebin'>,
  columnOrLedger: (typeof linkColumns)[number] | (string & {}),
  ...kindNames: string[]
): LinkedRecord[] {
  const isColumn = (linkColumns as readonly string[]).includes(columnOrLedger)
  const found = book.query<{ id: number; kind: string; flow: number; amount: number }>(
    isColumn ? findByColumn(columnOrLedger) : findByLedger,
    { id, ledger: columnOrLedger, deleted },
  )
  return found
    .filter(({ kind }) => kinds.has(kind) && (!kindNames.length || kindNames.includes(kind)))
    .map(({ id, kind: name, ...change }) => {
      const kind = kinds.get(name)!
      return { kind, record: book.get(kind, id, { includeDeleted: true }), ...change }
    })
}

/** Query for the records that reference the record `@id` in a column, and for the one that it references itself. */
const findByColumn = (column: string) =>
  `select id, kind, 0 as flow, 0 as amount from records
   where ${column} = @id and ${column} > 0 and book = @book and deleted <= @deleted
   union select r.id, r.kind, 0, 0 from records own join records r on r.id = own.${column}
   where own.id = @id and r.book = @book and r.deleted <= @deleted order by 1 desc`

/**
 * Query for the records that have changed the balance of the record `@id`, and for those whose balance it has changed. The +
 * makes SQLite use the index by record.
 */
const findByLedger = `select r.id, r.kind, e.flow, yuan(total(e.amount)) as amount from effects e join records r on r.id = e.record
   where e.book = @book and e.ledger = @ledger and e.item = @id and e.record <> @id group by r.id, e.flow
   union all select r.id, r.kind, e.flow, yuan(total(e.amount)) from effects e join records r on r.id = e.item
   where e.record = @id and +e.ledger = @ledger and e.item <> @id group by r.id, e.flow order by 1 desc`

/**
 * Converts a record found by `findLinked` to a row for a detail page. The row contains the date, amount and remark, and the
 * fields from the kind's `linkDetails`.
 */
export function toLinkRow({ kind, record }: Pick<LinkedRecord, 'kind' | 'record'>) {
  const { id, op_type, category_name = '', payee_name = '', quantity, add_time } = record
  const detail = String(record.detail ?? record.remark ?? '')
  const [numberField] = Object.entries(kind.columnsByField).find(([, column]) => column === 'number') ?? []
  const amount = formatAmount(Number(columnValue(kind, record, 'amount') ?? 0))
  return {
    id,
    op_type,
    ...(numberField && { [numberField]: record[numberField] }),
    category_name,
    payee_name,
    quantity,
    date: String(columnValue(kind, record, 'date') || add_time.slice(0, 10)),
    detail,
    remark: detail,
    amount,
    total_amount: amount,
    ...kind.linkDetails?.(record),
  }
}

/** Returns the names of records by their ids. Deleted records and those that the user can't see are included. */
export function recordNames(book: Book, ids: number[]): Map<number, string> {
  const nameFields = Object.fromEntries(
    [...kinds.values()].map(({ name, nameField = '' }) => [name, nameField]),
  )
  const found = book.withHiddenRecords.query<{ id: number; name: string | null }>(
    'select id, fields ->> (@nameFields ->> kind) as name from records where id in (select value from json_each(@ids))',
    { nameFields: JSON.stringify(nameFields), ids: JSON.stringify(ids) },
  )
  return new Map(found.map(({ id, name }) => [id, name ?? '']))
}
