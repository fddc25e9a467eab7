import { expect, test } from 'vitest'
import { kinds } from './books'
import './rooms'

test('every kind of record says with which data of a book it is copied and cleared, or that it is none', () => {
  const silent = [...kinds.values()].filter(({ data }) => data === undefined).map(({ name }) => name)
  expect(silent).toEqual([])
})
