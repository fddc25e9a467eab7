import type { Book } from './book'
import type { Db } from './database'
import type { Said } from './fields'
import { kinds, type Kind } from './kind'
import { ledgers } from './ledgers'

// What ledgers say of records: what is open of a debt, how much there is of a product. Lists filter, sort and sum by it as
// by a record's own fields, so it stands in the record's row, in whole cents and millionths. Triggers keep it there:
// whatever writes effects, it follows.

export const saidColumns = ['said1', 'said2', 'said3', 'said4']

interface Named extends Said {
  field: string
  column: string
}
const saidBy = (kind: Kind): Named[] =>
  kind.said.map((field, place) => ({ ...kind.shape[field].ledger, field, column: saidColumns[place] }))

const measures = { amount: 'amount - charge', quantity: 'quantity' }
const scales = { amount: '100.0', quantity: '1000000.0' }

/** The same from the ledger itself: for one party, or for who may not see all that has moved it. */
const asked = (kind: Kind, { name, of, flow, item = 'id' }: Said, at?: number) =>
  `(select coalesce(sum(${measures[of]}), 0) from effects e where e.book = records.book and e.ledger = '${name}'
    and e.item = ${item === 'id' ? 'records.id' : `records.${kind.column[item]}`}${at ? ` and e.party = ${Number(at)}` : ''}${flow ? ` and e.flow = ${flow}` : ''})`

/** What a question reads for a field that a ledger says: all of it, or at one party. */
export function said(kind: Kind, field: string, { isNarrow }: Pick<Book, 'isNarrow'>, at?: number): string {
  const { column, ...of } = saidBy(kind).find((each) => each.field === field)!
  const isKept = !at && !(isNarrow && ledgers.get(of.name)?.sight === 'records')
  return `${isKept ? `records.${column}` : asked(kind, of, at)} / ${scales[of.of]}`
}

/** What a document says of its debt follows that debt: the debt belongs to it. */
const placeOf = ({ item = 'id' }: Said, row: string) =>
  item === 'id' ? `${row}.item` : `(select abs(owner_id) from records where id = ${row}.item)`

/** Has the rows follow the ledgers from now on. */
export function followLedgers(db: Db): void {
  for (const kind of kinds.values())
    for (const each of saidBy(kind))
      for (const [event, row, sign] of [
        ['insert', 'new', '+'],
        ['delete', 'old', '-'],
      ] as const) {
        const moved = measures[each.of].replace(/\w+/g, `${row}.$&`)
        const flow = each.flow ? ` and ${row}.flow = ${each.flow}` : ''
        db.exec(`create trigger if not exists "${kind.name}.${each.field}.${event}" after ${event} on effects
          when ${row}.ledger = '${each.name}'${flow} begin
            update records set ${each.column} = ${each.column} ${sign} (${moved})
            where id = ${placeOf(each, row)} and kind = '${kind.name}';
          end`)
      }
}

/** Works it out anew for all records, when the code has changed. */
export function renewSaid(db: Db): void {
  for (const kind of kinds.values())
    for (const { column, ...of } of saidBy(kind))
      db.prepare(
        `update records set ${column} = ${asked(kind, of)} where kind = ? and ${column} <> ${asked(kind, of)}`,
      ).run(kind.name)
}

/** Before that, nothing follows them as old code had it. */
export function leaveLedgers(db: Db): void {
  const triggers = db.prepare("select name from sqlite_master where type = 'trigger'").pluck().all()
  for (const name of triggers) db.exec(`drop trigger "${name}"`)
}
