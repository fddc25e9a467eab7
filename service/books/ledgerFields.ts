import type { Book } from './book'
import { sql, type Db } from './database'
import type { LedgerSum } from './fields'
import { kinds, type Effect, type Kind } from './kind'
import { ledgers } from './ledgers'

// What ledgers say of records: what is open of a debt, how much there is of a product. Lists filter, sort and sum by it as
// by a record's own fields, so it stands in the record's row, in whole cents and millionths. Whatever writes effects has
// the rows follow.

export const ledgerColumns = ['said1', 'said2', 'said3', 'said4']

interface Named extends LedgerSum {
  field: string
  column: string
}
const fieldsOf = (kind: Kind): Named[] =>
  kind.fromLedgers.map((field, place) => ({
    ...kind.shape[field].ledger,
    field,
    column: ledgerColumns[place],
  }))

const measures = { amount: 'amount - charge', quantity: 'quantity' }
const scales = { amount: '100.0', quantity: '1000000.0' }

/** The same from the ledger itself: for one party, or for who may not see all that has moved it. */
const asked = (kind: Kind, { name, of, flow, item = 'id' }: LedgerSum, at?: number) =>
  `(select coalesce(sum(${measures[of]}), 0) from effects e where e.book = records.book and e.ledger = '${name}'
    and e.item = ${item === 'id' ? 'records.id' : `records.${kind.column[item]}`}${at ? ` and e.party = ${Number(at)}` : ''}${flow ? ` and e.flow = ${flow}` : ''})`

/** What a question reads for a field that a ledger says: all of it, or at one party. */
export function ledgerField(
  kind: Kind,
  field: string,
  { isNarrow }: Pick<Book, 'isNarrow'>,
  at?: number,
): string {
  const { column, ...of } = fieldsOf(kind).find((each) => each.field === field)!
  const isKept = !at && !(isNarrow && ledgers.get(of.name)?.owner === 'record')
  return `${isKept ? `records.${column}` : asked(kind, of, at)} / ${scales[of.of]}`
}

/** The fields that each ledger says, by the kind of their records. */
const fields = new Map<string, [string, Named][]>()
function readersOf(ledger: string): [string, Named][] {
  let all = fields.get(ledger)
  if (!all) {
    all = [...kinds.values()].flatMap((kind) =>
      fieldsOf(kind).map((each): [string, Named] => [kind.name, each]),
    )
    fields.set(ledger, (all = all.filter(([, { name }]) => name === ledger)))
  }
  return all
}

/** Brings to the rows what has moved a ledger. An item may be any number that somebody has sent: it is one of the same book. */
export function follow(
  { db, id: book }: Pick<Book, 'db' | 'id'>,
  { ledger, item, flow, amount, charge, quantity }: Required<Effect>,
): void {
  for (const [kind, { column, of, ...each }] of readersOf(ledger)) {
    const change = of === 'amount' ? amount - charge : quantity
    if (!change || (each.flow && each.flow !== flow)) continue
    // What a document says of its debt follows that debt, which belongs to it.
    const place = each.item ? '(select abs(owner_id) from records where id = ?)' : '?'
    sql(db, `update records set ${column} = ${column} + ? where id = ${place} and kind = ? and book = ?`).run(
      change,
      item,
      kind,
      book,
    )
  }
}

const renewing = new Map<Kind, string>()
/** Works it out anew for a record. */
export function renewLedgerFields(db: Db, kind: Kind, id: number): void {
  if (!kind.fromLedgers.length) return
  let text = renewing.get(kind)
  if (!text) {
    const columns = fieldsOf(kind).map(({ column }) => column)
    const now = fieldsOf(kind).map((each) => asked(kind, each))
    text = `update records set (${columns.join()}) = (select ${now.join()})
      where id = ? and (${columns.join()}) is not (${now.join()})`
    renewing.set(kind, text)
  }
  sql(db, text).run(id)
}
