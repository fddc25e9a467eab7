import { expect, test } from 'vitest'
import { type GoodsLine, mergeLines, type MergeRules } from './mergeLines'

const line = (id: number | string, unit: string, value_num: number | string, stock_count = 4): GoodsLine => ({
  id,
  unit,
  value_num,
  stock_count,
  product_name: `P${id}`,
})
const rules: MergeRules = { quantityName: '出货数' }
const guarded = () => true

test.each<[string, GoodsLine[], Partial<MergeRules>, string | [string, string, number | string][]]>([
  ['joins its line', [line('1', '箱', 0.2)], {}, [['1', '箱', 0.3]]],
  [
    'joins none in another unit',
    [line(1, '个', 3)],
    {},
    [
      ['1', '箱', 0.1],
      ['1', '个', 3],
    ],
  ],
  [
    'stays by itself where products may repeat',
    [line(1, '箱', 3)],
    { repeats: true },
    [
      ['1', '箱', 0.1],
      ['1', '箱', 3],
    ],
  ],
  ['fits in stock', [line(1, '箱', 3.9)], { guarded }, [['1', '箱', 4]]],
  ['is more than there is', [line(1, '箱', 4)], { guarded }, '[P1]出货数不能大于库存'],
  [
    'is more than there is in two lines',
    [line(1, '箱', 4)],
    { guarded, repeats: true },
    '[P1]出货数不能大于库存',
  ],
  ['is nothing', [line(2, '箱', 1), line(3, '箱', '')], {}, '[P3]出货数不能为0'],
  [
    'is counted as nothing',
    [line(3, '箱', 0)],
    { zero: true },
    [
      ['1', '箱', 0.1],
      ['3', '箱', 0],
    ],
  ],
])('what is picked %s', (_, picked, more, result) => {
  const stored = [line(1, '箱', 0.1)]
  const before = structuredClone([stored, picked])
  const merged = mergeLines(stored, picked, { ...rules, ...more })
  expect(
    typeof merged === 'string'
      ? merged
      : merged.map(({ id, unit, value_num }) => [String(id), unit, value_num]),
  ).toEqual(result)
  expect([stored, picked]).toEqual(before)
})

test('of two lines of one product one takes what is added, and only a new line changes on its way in', () => {
  const added = (each: GoodsLine) => ({ ...each, sale_price: 85 })
  const stored = [line(1, '箱', 1), line(1, '箱', 2)]
  const merged = mergeLines(stored, [line(1, '箱', 1), line(2, '箱', 1)], { ...rules, added }) as GoodsLine[]
  expect(merged.map((each) => [each.value_num, each.sale_price])).toEqual([
    [2, undefined],
    [2, undefined],
    [1, 85],
  ])
})

test('a count that was filled in adds nothing to what is counted already', () => {
  const filled = (value_num: number): GoodsLine => ({ ...line(1, '箱', value_num), is_filled: 1 })
  const merged = (picked: GoodsLine) => mergeLines([filled(8)], [picked], { ...rules, zero: true })
  expect(merged(filled(8))).toMatchObject([{ value_num: 8, is_filled: 1 }])
  expect(merged(line(1, '箱', 3))).toEqual([line(1, '箱', 11)])
})
