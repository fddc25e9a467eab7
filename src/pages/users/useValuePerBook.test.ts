import { expect, test } from 'vitest'
import { useValuePerBook } from './useValuePerBook'

test('a book that is unchecked and checked again gets its value back', async () => {
  const saved: [unknown, string[]][] = []
  const rights = useValuePerBook<string[]>({
    load: async (book) => [`rights in ${book}`],
    save: (book, value) => saved.push([book, [...value]]),
  })
  const [one, other] = ['1', '2'].map((book_id) => ({ book_id, book_name: '', is_checked: 1 })) as [any, any]
  await rights.show(one)
  await rights.show(other)
  await rights.updateBooks([one, other])
  await rights.updateBooks([one])
  expect(saved).toEqual([])
  await rights.updateBooks([one, other])
  expect(saved).toEqual([['2', ['rights in 2']]])
})
