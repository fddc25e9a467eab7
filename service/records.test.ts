import { expect, test } from 'vitest'
import { kinds, type Shape } from './core'
import type { Field } from './core/fields'
import { scopeClasses } from './core/visibility'
import './featureModules'

test('every kind of record declares the dataset with which it is copied and cleared', () => {
  const missing = [...kinds.values()].filter(({ dataset }) => dataset === undefined).map(({ name }) => name)
  expect(missing).toEqual([])
})

// The conditions for what users can see depend on this, see core/visibility.ts.
test('accounts reference no restricted items, and neither these nor parts of other records have a counterparty', () => {
  const restrictedKinds = new Set<string>(Object.values(scopeClasses).map(({ kind }) => kind))
  const accountReferences = Object.values<Field<any>>(kinds.get('account')!.shape).flatMap(
    ({ reference }) => reference?.kinds.map(({ kind }) => kind) ?? [],
  )
  expect(accountReferences.filter((kind) => restrictedKinds.has(kind))).toEqual([])
  const withCounterparty = [...kinds.values()].filter(({ columnsByField }) =>
    Object.values(columnsByField).includes('payee_id'),
  )
  const wrong = withCounterparty.filter(({ name, belongsTo }) => belongsTo || restrictedKinds.has(name))
  expect(wrong.map(({ name }) => name)).toEqual([])
})

/** Returns the names of all fields. Those of rows are in brackets: 'order_no product_list(id cost)'. */
const listFields = (shape: Shape): string =>
  Object.entries(shape)
    .toSorted(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, { rowShape }]) => (rowShape ? `${name}(${listFields(rowShape)})` : name))
    .join(' ')

// Databases store records under the names of their kinds and fields. If this test fails:
// - You have added a field: give existing records a value by `migrateFields`, unless the default suits them.
// - You have renamed a field: let `migrateFields` return the value that is stored under the old name. Never rename a kind.
// Then run `npx vitest run service/records.test.ts -u`.
test('records of existing databases keep their kinds and fields', async () => {
  const lines = [...kinds.values()].map(({ name, shape }) => `${name}: ${listFields(shape)}\n`)
  await expect(lines.toSorted().join('')).toMatchFileSnapshot('storedNames.txt')
})
