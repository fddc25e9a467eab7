import { expect, test } from 'vitest'
import { kinds } from './core'
import './featureModules'

test('every kind of record declares the dataset with which it is copied and cleared', () => {
  const missing = [...kinds.values()].filter(({ dataset }) => dataset === undefined).map(({ name }) => name)
  expect(missing).toEqual([])
})
