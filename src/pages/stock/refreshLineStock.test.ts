import { expect, test, vi } from 'vitest'
import { comeTypeCodes } from '@/shared/comeTypes'
import type { FormLines } from '@/components/lines/useFormLines'
import { refreshLineStock } from './refreshLineStock'

vi.mock('@/common/serviceClient', () => ({ callService: async () => ({ stock_count: '24' }), silent: {} }))

test('the stock of another warehouse is shown in the unit of each line, or not at all if the unit can’t be converted', async () => {
  const units = (ratio?: number) => [{ vice_unit: '箱', ratio }]
  const rows = [
    { unit: '箱', ratio: 12 },
    { unit: '箱', is_multi_unit: 1, unit_list: units(12) },
    { unit: '个', is_multi_unit: 0 },
    // The remote services don't send how many pieces a box holds.
    { unit: '箱', is_multi_unit: 1, unit_list: units() },
    { unit: '箱' },
  ].map((line) => ({ id: 7, stock_count: 5, ...line }))
  const change = (index: number, fields: object) => void Object.assign(rows[index]!, fields)
  await refreshLineStock(
    { rows, change } as unknown as FormLines,
    { warehouse_id: 2 },
    comeTypeCodes.stocktake,
  )
  expect(rows.map(({ stock_count }) => stock_count)).toEqual([2, 2, 24, 5, 5])
})
