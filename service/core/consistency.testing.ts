import { expect } from 'vitest'
import {
  Book,
  type Dataset,
  Refusal,
  balance,
  clearDatasets,
  createCopier,
  datasets,
  kinds,
  openDatabase,
  transact,
} from './'
import { recalculateCachedBalances } from './ledgerFields'

// For tests that take random steps and check after them that the books are consistent.

/** Returns random choices that are the same on every run with the same seed. */
export function seededRandom(seed: number) {
  let state = seed * 7919
  const next = () => (state = (state * 48271) % 2147483647) / 2147483647
  return {
    /** Returns a whole number from 0 to less than `limit`. */
    upTo: (limit: number) => Math.floor(next() * limit),
    /** Returns an element of a list. */
    one: <T>(list: readonly T[]) => list[Math.floor(next() * list.length)]!,
  }
}

/** Adds up one value of each row. Amounts in replies are texts. */
export const sumBy = <Row>(rows: Row[], of: (row: Row) => unknown): number =>
  rows.reduce((sum, row) => sum + Number(of(row)), 0)

/** Matches a sum that may differ from `sum` by rounding errors of the computer. */
export const closeToSum = (sum: number) => expect.closeTo(sum, 4)

/**
 * Expects that all balances follow from the effects of the records in the book, and that the history of movements adds up to
 * them. There have to be at least `minBalances` of them. Checks the index of references and cached balances as well.
 */
export function expectConsistentBalances(book: Book, minBalances = 11): void {
  const expected = new Map<string, { amount: number; quantity: number }>()
  for (const { id, kind: name } of book.query<{ id: number; kind: string }>(
    'select id, kind from records where book = @book and deleted = 0 and audit_status in (1, 3)',
  )) {
    const kind = kinds.get(name)!
    const record = book.get(kind, id)
    const effects = [
      ...kind.immediateEffects(record),
      ...(record.audit_status === 3 ? kind.effects(record) : []),
    ]
    for (const { ledger, item = 0, party = 0, amount = 0, charge = 0, quantity = 0 } of effects) {
      const sum = expected.get(`${ledger} ${item} ${party}`) ?? { amount: 0, quantity: 0 }
      expected.set(`${ledger} ${item} ${party}`, {
        amount: sum.amount + amount - charge,
        quantity: sum.quantity + quantity,
      })
    }
  }
  const moved = book.query<{ ledger: string; item: number; party: number; amount: number; quantity: number }>(
    `select ledger, item, party, yuan(sum(amount - charge)) as amount, units(sum(quantity)) as quantity
     from movements where book = @book group by ledger, item, party`,
  )
  expect(moved.length).toBeGreaterThanOrEqual(minBalances)
  for (const { ledger, item, party, ...sums } of moved) {
    const key = `${ledger} ${item} ${party}`
    const { amount, quantity } = expected.get(key) ?? { amount: 0, quantity: 0 }
    const correct = { amount: expect.closeTo(amount), quantity: expect.closeTo(quantity) }
    expect([sums, balance(book, ledger, { item, party })], key).toMatchObject([correct, correct])
  }
  expectIndexedReferences(book)
  expectLedgerFields(book)
}

/** Expects that the table `mentions` contains all references. */
function expectIndexedReferences(book: Book): void {
  const missing = book.query(
    `select kind, key, atom from records, json_tree(fields)
     where book = @book and json_tree.type = 'integer' and atom > 1000 and (key glob '*_id' or key glob '*_id2')
       and not exists (select 1 from mentions where named = atom and record = records.id)`,
  )
  expect(missing).toEqual([])
}

/** Expects that the balances cached in records are up to date: recalculating them writes nothing. */
function expectLedgerFields({ db }: Book): void {
  const records = db.prepare('select id, kind from records').all() as { id: number; kind: string }[]
  const countChanges = () => db.prepare('select total_changes()').pluck().get()
  const before = countChanges()
  for (const { id, kind } of records) recalculateCachedBalances(db, kinds.get(kind)!, id)
  expect(countChanges()).toBe(before)
}

/**
 * Runs `step` 300 times, and `check` now and then. Many steps are refused, which must not change anything. Expects consistent
 * books in the end, also after copying and clearing data.
 */
export function runRandomSteps({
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
      expect(error).toHaveProperty('ReturnValue') // it was refused
    }
    if (n % 20 === 0) check()
  }
  check()
  expectConsistentBalances(book)
  expectConsistentCopies(book)
}

/** Expects consistent balances in a copy of the book, and in the book itself after clearing random datasets. */
function expectConsistentCopies(original: Book): void {
  // The test may go on with its own database.
  const book = new Book(openDatabase(original.db.serialize()), original.id, original.actor)
  const all = Object.keys(datasets) as Dataset[]
  const copy = new Book(book.db, book.nextId(), book.actor)
  transact(book.db, () =>
    createCopier(book, copy).copy(all.filter((dataset) => 'copyCode' in datasets[dataset])),
  )
  expectConsistentBalances(copy, 0)
  const { one } = seededRandom(book.id)
  const clear = (chosen: Dataset[]) => transact(book.db, () => clearDatasets(book, chosen))
  for (let n = 0; n < 15; n++)
    try {
      clear([one(all), one(all), one(all)])
      expectConsistentBalances(book, 0)
    } catch (error) {
      expect(error).toBeInstanceOf(Refusal)
    }
  clear(all)
  expect(book.query('select 1 from effects where book = @book')).toEqual([])
}
