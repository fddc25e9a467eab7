import { expect, test } from 'vitest'
import { kinds, type Shape } from './core'
import './featureModules'

test('every kind of record declares the dataset with which it is copied and cleared', () => {
  const missing = [...kinds.values()].filter(({ dataset }) => dataset === undefined).map(({ name }) => name)
  expect(missing).toEqual([])
})

/** Returns the paths of all fields, also of those in rows: 'sales.product_list.quantity'. */
const fieldPaths = (shape: Shape, parent: string): string[] =>
  Object.entries(shape).flatMap(([name, { rowShape }]) => {
    const path = `${parent}.${name}`
    return rowShape ? [path, ...fieldPaths(rowShape, path)] : [path]
  })

// Databases store records under the names of their kinds and fields. If this test fails:
// - You have added a field: give existing records a value by `migrateFields`, unless the default suits them.
// - You have renamed a field: let `migrateFields` return the value that is stored under the old name. Never rename a kind.
// Then run `npx vitest run service/records.test.ts -u`.
test('records of existing databases keep their kinds and fields', async () => {
  const names = [...kinds.values()].flatMap(({ name, shape }) => [name, ...fieldPaths(shape, name)])
  await expect(`${names.toSorted().join('\n')}\n`).toMatchFileSnapshot('storedNames.txt')
})
