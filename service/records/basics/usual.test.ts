import { expect, test } from 'vitest'
import { user } from '../../books'
import { openCompany } from '../../testing'
import { account } from './accounts'
import { usual, usualOf } from './usual'

test('what users chose before each book had its own holds on, until they choose for the book', () => {
  const { book, company } = openCompany()
  const { id } = company.first(user, { user_type: 1 })!
  const { id: paytype_id } = book.first(account)!
  for (const old of book.all(usual, { where: { user_id: id } })) book.remove(usual, old.id)
  const write = company.db.prepare(
    "update records set fields = json_set(fields, '$.paytype_id', ?, '$.project_id', 1) where id = ?",
  )
  write.run(paytype_id, id)
  const { sponsor_id, ...chosen } = usualOf(book, id)
  expect(sponsor_id).toBeGreaterThan(0)
  expect(chosen).toMatchObject({ paytype_id, project_id: 0 })
  book.save(usual, { paytype_id: 0 })
  expect(usualOf(book, id).paytype_id).toBe(0)
})
