import { expect } from 'vitest'
import { balance, kinds, type Book } from '.'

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
export function expectAgreement(book: Book): void {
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
  expect(moved.length).toBeGreaterThan(10)
  for (const { ledger, item, party, ...sums } of moved) {
    const of = `${ledger} ${item} ${party}`
    const { amount, quantity } = expected.get(of) ?? { amount: 0, quantity: 0 }
    const agreed = { amount: expect.closeTo(amount), quantity: expect.closeTo(quantity) }
    expect([sums, balance(book, ledger, { item, party })], of).toMatchObject([agreed, agreed])
  }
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
}
