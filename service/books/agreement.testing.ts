import { expect } from 'vitest'
import {
  Book,
  type BookData,
  Refusal,
  balance,
  bookData,
  clearBook,
  copier,
  kinds,
  openBooks,
  transact,
} from '.'
import { renewLedgerFields } from './ledgerFields'

// What random tests stand on.

/** Numbers that look random and are the same on every run. */
export function dice(seed: number) {
  let state = seed * 7919
  const next = () => (state = (state * 48271) % 2147483647) / 2147483647
  return {
    upTo: (limit: number) => Math.floor(next() * limit),
    one: <T>(list: readonly T[]) => list[Math.floor(next() * list.length)]!,
  }
}

/** Every balance is that of the records alone: in what stands for them, and in all that has ever moved it. */
export function expectAgreement(book: Book, least = 11): void {
  const expected = new Map<string, { amount: number; quantity: number }>()
  for (const { id, kind: name } of book.ask<{ id: number; kind: string }>(
    'select id, kind from records where book = @book and deleted = 0 and audit_status in (1, 3)',
  )) {
    const kind = kinds.get(name)!
    const record = book.get(kind, id)
    const effects = [...kind.reserves(record), ...(record.audit_status === 3 ? kind.effects(record) : [])]
    for (const { ledger, item = 0, party = 0, amount = 0, charge = 0, quantity = 0 } of effects) {
      const sum = expected.get(`${ledger} ${item} ${party}`) ?? { amount: 0, quantity: 0 }
      expected.set(`${ledger} ${item} ${party}`, {
        amount: sum.amount + amount - charge,
        quantity: sum.quantity + quantity,
      })
    }
  }
  const moved = book.ask<{ ledger: string; item: number; party: number; amount: number; quantity: number }>(
    `select ledger, item, party, yuan(sum(amount - charge)) as amount, units(sum(quantity)) as quantity
     from movements where book = @book group by ledger, item, party`,
  )
  expect(moved.length).toBeGreaterThanOrEqual(least)
  for (const { ledger, item, party, ...sums } of moved) {
    const of = `${ledger} ${item} ${party}`
    const { amount, quantity } = expected.get(of) ?? { amount: 0, quantity: 0 }
    const agreed = { amount: expect.closeTo(amount), quantity: expect.closeTo(quantity) }
    expect([sums, balance(book, ledger, { item, party })], of).toMatchObject([agreed, agreed])
  }
  expectMentions(book)
  expectLedgerFields(book)
}

/** Whoever names a record is found from there. */
function expectMentions(book: Book): void {
  const lost = book.ask(
    `select kind, key, atom from records, json_tree(fields)
     where book = @book and json_tree.type = 'integer' and atom > 1000 and (key glob '*_id' or key glob '*_id2')
       and not exists (select 1 from mentions where named = atom and record = records.id)`,
  )
  expect(lost).toEqual([])
}

/** What the rows of records say of their ledgers is what these say: there is nothing to write anew. */
function expectLedgerFields({ db }: Book): void {
  const records = db.prepare('select id, kind from records').all() as { id: number; kind: string }[]
  const written = () => db.prepare('select total_changes()').pluck().get()
  const before = written()
  for (const { id, kind } of records) renewLedgerFields(db, kinds.get(kind)!, id)
  expect(written()).toBe(before)
}

/** Takes steps, many of which are refused: what `check` holds stays true, and in the end the books agree. */
export function tryOut({
  book,
  step,
  check,
}: {
  book: Book
  step: () => unknown
  check: () => unknown
}): void {
  for (let n = 0; n < 300; n++) {
    try {
      step()
    } catch (error) {
      expect(error).toHaveProperty('ReturnValue') // Refused: changes nothing.
    }
    if (n % 20 === 0) check()
  }
  check()
  expectAgreement(book)
  tryCopies(book)
}

/** The same holds for a copy, and for what is left of a book when some of it was cleared. */
function tryCopies(of: Book): void {
  const book = new Book(openBooks(of.db.serialize()), of.id, of.actor) // the test may go on with its own
  const all = Object.keys(bookData) as BookData[]
  const copy = new Book(book.db, book.nextId(), book.actor)
  transact(book.db, () => copier(book, copy).copy(all.filter((data) => 'copy' in bookData[data])))
  expectAgreement(copy, 0)
  const { one } = dice(book.id)
  const clear = (chosen: BookData[]) => transact(book.db, () => clearBook(book, chosen))
  for (let n = 0; n < 15; n++)
    try {
      clear([one(all), one(all), one(all)])
      expectAgreement(book, 0)
    } catch (error) {
      expect(error).toBeInstanceOf(Refusal)
    }
  clear(all)
  expect(book.ask('select 1 from effects where book = @book')).toEqual([])
}
