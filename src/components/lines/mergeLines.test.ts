import { expect, test } from 'vitest'
import { type GoodsLine, mergeLines, type MergeRules } from './mergeLines'

const line = (id: number | string, unit: string, value_num: number | string, stock_count = 4): GoodsLine => ({
  id,
  unit,
  value_num,
  stock_count,
  product_name: `P${id}`,
})
const rules: MergeRules = { quantityLabel: '出货数' }
const isLimitedByStock = () => true

test.each<[string, GoodsLine[], Partial<MergeRules>, string | [string, string, number | string][]]>([
  ['is added to its line', [line('1', '箱', 0.2)], {}, [['1', '箱', 0.3]]],
  [
    'in another unit becomes a new line',
    [line(1, '个', 3)],
    {},
    [
      ['1', '箱', 0.1],
      ['1', '个', 3],
    ],
  ],
  [
    'becomes a new line if products may repeat',
    [line(1, '箱', 3)],
    { allowsRepeats: true },
    [
      ['1', '箱', 0.1],
      ['1', '箱', 3],
    ],
  ],
  ['fits in stock', [line(1, '箱', 3.9)], { isLimitedByStock }, [['1', '箱', 4]]],
  [
    'exceeds a stock that was rounded',
    [line(1, '箱', 3.90002)],
    { isLimitedByStock },
    [['1', '箱', 4.00002]],
  ],
  ['exceeds the stock', [line(1, '箱', 4)], { isLimitedByStock }, '[P1]出货数不能大于库存'],
  [
    'exceeds the stock if products may repeat',
    [line(1, '箱', 4)],
    { isLimitedByStock, allowsRepeats: true },
    '[P1]出货数不能大于库存',
  ],
  ['without a quantity is refused', [line(2, '箱', 1), line(3, '箱', '')], {}, '[P3]出货数不能为0'],
  [
    'without a quantity is accepted in a stocktake',
    [line(3, '箱', 0)],
    { allowsZero: true },
    [
      ['1', '箱', 0.1],
      ['3', '箱', 0],
    ],
  ],
])('a picked line %s', (_, picked, more, result) => {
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

test('the first of several lines gets the added quantity, and `toNewLine` only changes new lines', () => {
  const toNewLine = (each: GoodsLine) => ({ ...each, sale_price: 85 })
  const stored = [line(1, '箱', 1), line(1, '箱', 2)]
  const merged = mergeLines(stored, [line(1, '箱', 1), line(2, '箱', 1)], {
    ...rules,
    toNewLine,
  }) as GoodsLine[]
  expect(merged.map((each) => [each.value_num, each.sale_price])).toEqual([
    [2, undefined],
    [2, undefined],
    [1, 85],
  ])
})

test('a quantity filled in from the books isn’t added to an existing line', () => {
  const filled = (value_num: number): GoodsLine => ({ ...line(1, '箱', value_num), is_filled: 1 })
  const merged = (picked: GoodsLine) => mergeLines([filled(8)], [picked], { ...rules, allowsZero: true })
  expect(merged(filled(8))).toMatchObject([{ value_num: 8, is_filled: 1 }])
  expect(merged(line(1, '箱', 3))).toEqual([line(1, '箱', 11)])
})
