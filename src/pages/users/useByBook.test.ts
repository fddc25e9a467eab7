import { expect, test } from 'vitest'
import { useByBook } from './useByBook'

test('a book that was left out for a while gets again what still stands there for it', async () => {
  const saved: [unknown, string[]][] = []
  const rights = useByBook<string[]>({
    fetch: async (book) => [`rights in ${book}`],
    save: (book, list) => saved.push([book, [...list]]),
  })
  const [one, other] = ['1', '2'].map((book_id) => ({ book_id, book_name: '', is_checked: 1 })) as [any, any]
  await rights.show(one)
  await rights.show(other)
  await rights.choose([one, other])
  await rights.choose([one])
  expect(saved).toEqual([])
  await rights.choose([one, other])
  expect(saved).toEqual([['2', ['rights in 2']]])
})
