import { expect, test } from 'vitest'
import { pinyinSortKey } from './pinyin'

test('sorts names by pinyin, as in a dictionary', () => {
  const names = ['中性笔', '水彩纸', '丙烯', 'b5本子', '水彩颜料', 'A4纸', '白板', '国画']
  expect(names.toSorted((a, b) => (pinyinSortKey(a) < pinyinSortKey(b) ? -1 : 1))).toEqual([
    'A4纸',
    'b5本子',
    '白板',
    '丙烯',
    '国画',
    '水彩颜料',
    '水彩纸',
    '中性笔',
  ])
})
