import { expect, test } from 'vitest'
import { type FilterOption, findOptionPath, optionColumns } from './filterOptions'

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
])('finds the path to option %s and shows its columns', (value, path, columns) => {
  const openPath = findOptionPath(value, options)
  expect(openPath.map(({ label }) => label)).toEqual(path)
  expect(labels(optionColumns(options, openPath))).toEqual([['全部分类', '食品'], ...columns])
})
