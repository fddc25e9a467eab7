import { expect, test } from 'vitest'
import { takeSums } from './takeSums'

test('a stock take sums what there is too much and too little', () => {
  const line = (value_num: number | string, stock_count: number | string) =>
    ({ value_num, stock_count }) as Parameters<typeof takeSums>[0][number]
  expect(takeSums([line(2.5, '2.5'), line('0', 4), line(0.3, 0.1), line(5, -3)])).toEqual({
    gain: 8.2,
    loss: -4,
    total: 4.2,
  })
  expect(takeSums([])).toEqual({ gain: 0, loss: 0, total: 0 })
})
