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
  ['花架X-100', ['x100', 'X—100']],
  ['周禾138-0000-0003', ['13800000003', '138-0000', '138 0000 0003']],
  [
    'XS260315-0001 周五送',
    ['xs260315-0001', 'XS260315—0001 周五', 'XS260315-00', '260315-0', '15-0001', '0001'],
  ],
  ['0571-8888 0001', ['0571-88880001', '057188880001', '0571-8888']],
  ['1234-5678', ['1234-5678', '12345678']],
  ['B3-201 周禾 138-0000-0003', ['b3-201', '13800000003']],
])('%s is found by %s', (kept, keywords) => {
  const words = findable(['备注', kept, undefined])
  expect(keywords.filter((keyword) => !words.includes(sought(keyword)))).toEqual([])
  expect(words.includes(sought('138 0000 0004'))).toBe(false)
})

test('a part of the day in a number doesn’t run on into the count', () => {
  expect(findable(['XS260315-0001'])).not.toContain(sought('50'))
})

test('no word begins in one field and ends in the next', () => {
  expect(findable(['花', '盆'])).not.toContain(sought('花盆'))
})
