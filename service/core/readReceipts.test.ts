import { expect, test } from 'vitest'
import { openCompany } from '../testing'
import { Book, eraseBook, defineKind, markAsRead, findReadIds, text } from './'

const letter = defineKind('letter', { title: text })

test('lists can be filtered by what each user has read, until the book is erased', () => {
  const { book, addUser, company } = openCompany()
  const [first, second, third] = ['一', '二', '三'].map((title) => book.save(letter, { title }).id)
  const colleague = { ...company.actor, user: { id: addUser().id, name: '' } }
  const other = new Book(book.db, book.id, colleague)
  const titles = (of: Book, isRead: boolean) =>
    of.list(letter, { isRead, page: {} }).rows.map(({ title }) => title)

  markAsRead(book, first!, third!)
  markAsRead(book, third!) // reading it again changes nothing
  markAsRead(other, second!)
  expect([titles(book, true), titles(book, false)]).toEqual([['三', '一'], ['二']])
  expect([titles(other, true), titles(other, false)]).toEqual([['二'], ['三', '一']])
  expect([...findReadIds(book, [second!, third!])]).toEqual([third])

  const unread = `select count(*) as count from records where kind = 'letter'
    and not exists (select 1 from readings where user_id = @me and record = records.id)`
  expect([book, other].map((of) => of.query(unread))).toEqual([[{ count: 1 }], [{ count: 2 }]])

  eraseBook(book)
  expect(findReadIds(book, [first!, third!]).size).toBe(0)
})
