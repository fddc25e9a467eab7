import { expect, test } from 'vitest'
import { emptyStorage } from '@/common/session.fixture'
import { storage } from '@/shell/storage'
import { scannedSerials, serialsUnder } from './serials'

test('serial numbers are read from what was typed, picked or scanned', () => {
  emptyStorage()
  const cases: [unknown, string[]][] = [
    [
      ['', 'A', ' ', 'B '],
      ['A', 'B'],
    ],
    [[{ id: 1, serial_number: 'C' }], ['C']],
    ['', []],
    [undefined, []],
  ]
  for (const [stored, serials] of cases) {
    storage.set('stock_inout_sn_1_2', stored)
    expect(serialsUnder('stock_inout_sn_1_2')).toEqual(serials)
  }
  // What a form has left that was cut off belongs to nobody.
  localStorage.setItem('stock_inout_sn_1_3', '["D"]')
  expect(serialsUnder('stock_inout_sn_1_3')).toEqual([])
  expect(scannedSerials('AB-12 cd\n')).toEqual(['AB', '12', 'cd'])
  expect(scannedSerials('--')).toEqual([])
})
