import { expect, test } from 'vitest'
import { openCompany } from '../testing'
import { Book, eraseBook, kind, markRead, readAmong, text } from './'

const letter = kind('letter', { title: text })

test('a list tells apart what its user has read, also for another user, until the book is erased', () => {
  const { book, as, company } = openCompany()
  const [first, second, third] = ['一', '二', '三'].map((title) => book.save(letter, { title }).id)
  const colleague = { ...company.actor, user: { id: as().id, name: '' } }
  const other = new Book(book.db, book.id, colleague)
  const titles = (of: Book, read: boolean) =>
    of.list(letter, { read, page: {} }).rows.map(({ title }) => title)

  markRead(book, first!, third!)
  markRead(book, third!) // a second look changes nothing
  markRead(other, second!)
  expect([titles(book, true), titles(book, false)]).toEqual([['三', '一'], ['二']])
  expect([titles(other, true), titles(other, false)]).toEqual([['二'], ['三', '一']])
  expect([...readAmong(book, [second!, third!])]).toEqual([third])

  const unread = `select count(*) as count from records where kind = 'letter'
    and not exists (select 1 from readings where user_id = @me and record = records.id)`
  expect([book, other].map((of) => of.ask(unread))).toEqual([[{ count: 1 }], [{ count: 2 }]])

  eraseBook(book)
  expect(readAmong(book, [first!, third!]).size).toBe(0)
})
