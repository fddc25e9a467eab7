import { expect, test } from 'vitest'
import { findable, sought } from './words'

test.each([
  [
    '13800000003',
    ['138 0000 0003', '138-0000-0003', '１３８００００', '+86 138 0000 0003', '\u202d13800000003\u202c'],
  ],
  ['138 0000 0003', ['13800000003', '0000 0003']],
  ['+86 138-0000-0003', ['13800000003', '+8613800000003']],
  ['拾光花房（翠湖店）', ['拾光花房(翠湖店)', '花房 （翠湖', '拾光花房 ']],
  ['川A·12345', ['川a12345', '川A 12345']],
  ['Oak Shelf', ['oak shelf', 'OAKSHELF']],
])('%s is found by %s', (kept, keywords) => {
  const words = findable(['备注', kept, undefined])
  expect(keywords.filter((keyword) => !words.includes(sought(keyword)))).toEqual([])
  expect(words.includes(sought('138 0000 0004'))).toBe(false)
})

test('no word begins in one field and ends in the next', () => {
  expect(findable(['花', '盆'])).not.toContain(sought('花盆'))
})
