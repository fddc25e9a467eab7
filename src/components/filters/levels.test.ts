import { expect, test } from 'vitest'
import { type FilterOption, levels, wayTo } from './levels'

const options: FilterOption[] = [
  { value: -1, label: '全部分类' },
  { value: 1, label: '食品', children: [{ value: 2, label: '饮料', children: [{ value: 3, label: '茶' }] }] },
]
const labels = (columns: FilterOption[][]) => columns.map((column) => column.map(({ label }) => label))

test.each([
  [
    '3',
    ['食品', '饮料', '茶'],
    [
      ['全部', '饮料'],
      ['全部', '茶'],
    ],
  ],
  [1, ['食品'], [['全部', '饮料']]],
  [-1, ['全部分类'], []],
  [9, [], []],
])('%s is found below what leads to it', (value, way, columns) => {
  const opened = wayTo(value, options)
  expect(opened.map(({ label }) => label)).toEqual(way)
  expect(labels(levels(options, opened))).toEqual([['全部分类', '食品'], ...columns])
})
