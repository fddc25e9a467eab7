import type { Book } from './book'
import { sql, type Db } from './database'
import type { LedgerSource } from './fields'
import { kinds, type Effect, type Kind } from './kind'
import { ledgers } from './ledgers'

// Ledger fields are fields whose value is a balance, such as the open amount of a debt or the stock of a product. Their
// values are cached in the record's row, in cents and millionths, so that lists can filter, sort and add up by them. Code
// that writes to `effects` has to update them.

/** The columns of `records` that cache ledger fields: the first one of a kind is in the first column. */
export const ledgerColumns = ['said1', 'said2', 'said3', 'said4']

interface LedgerField extends LedgerSource {
  field: string
  column: string
}
const describeLedgerFields = (kind: Kind): LedgerField[] =>
  kind.ledgerFields.map((field, index) => ({
    ...kind.shape[field].ledger,
    field,
    column: ledgerColumns[index],
  }))

const measures = { amount: 'amount - charge', quantity: 'quantity' }
const scales = { amount: '100.0', quantity: '1000000.0' }

/** Builds a subquery that adds up a ledger field from `effects`, of all parties or of one. */
const balanceSubquery = (
  kind: Kind,
  { name, measure, flow, itemField = 'id' }: LedgerSource,
  party?: number,
) =>
  `(select coalesce(sum(${measures[measure]}), 0) from effects e where e.book = records.book and e.ledger = '${name}'
    and e.item = ${itemField === 'id' ? 'records.id' : `records.${kind.columnsByField[itemField]}`}${party ? ` and e.party = ${Number(party)}` : ''}${flow ? ` and e.flow = ${flow}` : ''})`

/**
 * Returns the SQL expression for a ledger field, such as the stock of a product, in a query of the table `records`.
 * - The value is in yuan, or in units for quantities.
 * - `book`: the book that runs the query. In a restricted book, postings that the user can't see are left out.
 * - `party`: limits the balance to one counterparty or warehouse.
 */
export function ledgerFieldSql(
  kind: Kind,
  field: string,
  book: Pick<Book, 'isRestricted'>,
  party?: number,
): string {
  const { column, ...source } = describeLedgerFields(kind).find((each) => each.field === field)!
  const isCached = !party && !(book.isRestricted && ledgers.get(source.name)?.owner === 'record')
  return `${isCached ? `records.${column}` : balanceSubquery(kind, source, party)} / ${scales[source.measure]}`
}

const fieldsByLedger = new Map<string, [string, LedgerField][]>()
/** Returns the fields that show balances of a ledger, each with the name of its kind. */
function findFieldsShowing(ledger: string): [string, LedgerField][] {
  let all = fieldsByLedger.get(ledger)
  if (!all) {
    all = [...kinds.values()].flatMap((kind) =>
      describeLedgerFields(kind).map((each): [string, LedgerField] => [kind.name, each]),
    )
    fieldsByLedger.set(ledger, (all = all.filter(([, { name }]) => name === ledger)))
  }
  return all
}

/**
 * Updates the cached balances in the table `records` after a ledger posting was added or changed. Pass the new posting. For
 * a changed posting, pass only the difference. `amount` and `charge` are in cents, `quantity` is in millionths.
 */
export function updateCachedBalances(
  { db, id: book }: Pick<Book, 'db' | 'id'>,
  { ledger, item, flow, amount, charge, quantity }: Required<Effect>,
): void {
  for (const [kind, { column, measure, itemField, flow: onlyFlow }] of findFieldsShowing(ledger)) {
    const change = measure === 'amount' ? amount - charge : quantity
    if (!change || (onlyFlow && onlyFlow !== flow)) continue
    // With an `itemField`, a document shows the balance of a debt that it owns. So the row to update is that of the owner.
    // `owner_id` is negative if the debt was deleted.
    const id = itemField ? '(select abs(owner_id) from records where id = ?)' : '?'
    // A request may have made up the id. So the kind and the book have to match, too.
    sql(db, `update records set ${column} = ${column} + ? where id = ${id} and kind = ? and book = ?`).run(
      change,
      item,
      kind,
      book,
    )
  }
}

const recalculationSql = new Map<Kind, string>()
/** Recalculates the cached balances of the record `id` from the postings in the ledgers. */
export function recalculateCachedBalances(db: Db, kind: Kind, id: number): void {
  if (!kind.ledgerFields.length) return
  let text = recalculationSql.get(kind)
  if (!text) {
    const fields = describeLedgerFields(kind)
    const columns = fields.map(({ column }) => column).join()
    // Each is a subquery that adds up the postings for `records.id`, the row to update.
    const balances = fields.map((field) => balanceSubquery(kind, field)).join()
    text = `update records set (${columns}) = (select ${balances})
      where id = ? and (${columns}) is not (${balances})`
    recalculationSql.set(kind, text)
  }
  sql(db, text).run(id)
}
