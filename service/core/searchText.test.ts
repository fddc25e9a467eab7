import { expect, test } from 'vitest'
import { matchesKeyword, toSearchTerm, toSearchText } from './searchText'

test.each([
  [
    '13800000003',
    ['138 0000 0003', '138-0000-0003', '１３８００００', '+86 138 0000 0003', '\u202d13800000003\u202c'],
  ],
  ['138 0000 0003', ['13800000003', '0000 0003']],
  ['+86 138-0000-0003', ['13800000003', '+8613800000003']],
  ['拾光花房（翠湖店）', ['拾光花房(翠湖店)', '花房 （翠湖', '拾光花房 ', '拾光花房。']],
  ['川A·12345', ['川a12345', '川A 12345']],
  ['Oak Shelf', ['oak shelf', 'OAKSHELF']],
  ['花架X-100', ['x100', 'X—100']],
  ['花架X100', ['X-100']],
  ['M8-20', ['m820', 'M8 20', 'M8-20']],
  ['13800000003', ['138-0000', '138-0000-000']],
  ['2345 6789', ['2345-6789', '2345-6']],
  ['4008001234', ['400-800-1234', '400-800']],
  ['Tom 138-0000-0003', ['13800000003']],
  ['HT2603-123', ['ht2603-123', '2603-123', 'HT2603123', '123']],
  ['iPhone15-128G', ['iphone15 128', '128']],
  ['Tom138-0000-0003', ['13800000003', '138']],
  ['周禾138-0000-0003', ['13800000003', '138-0000', '138 0000 0003']],
  [
    'XS260315-0001 周五送',
    ['xs260315-0001', 'XS260315—0001 周五', 'XS260315-00', 'xs2603150001', '260315-0', '15-0001', '0001'],
  ],
  ['0571-8888 0001', ['0571-88880001', '057188880001', '0571-8888']],
  ['1234-5678', ['1234-5678', '12345678']],
  ['B3-201 周禾 138-0000-0003', ['b3-201', '13800000003']],
])('%s is found by %s', (value, keywords) => {
  const text = toSearchText(['备注', value, undefined])
  expect(keywords.filter((keyword) => !matchesKeyword(text, keyword))).toEqual([])
  expect(matchesKeyword(text, '138 0000 0004')).toBe(false)
})

test('short numbers don’t match across the dash of a document number', () => {
  for (const number of ['XS260315-0001', 'HT2605-001', '销售单 XS20260315-0001'])
    expect(toSearchText([number])).not.toContain(toSearchTerm('50'))
})

test('each word of a keyword has to be in one of the fields', () => {
  const text = toSearchText(['丙烯颜料', '黑 500ml'])
  const keywords = ['丙烯颜料 黑', '500 黑　颜料', '颜料黑', '丙烯颜料 白']
  expect(keywords.map((keyword) => matchesKeyword(text, keyword))).toEqual([true, true, false, false])
})
