import { expect, test } from 'vitest'
import { storage } from '@/shell/storage'
import { scannedSerials, serialsUnder } from './serials'

test('serial numbers are read from what was typed, picked or scanned', () => {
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
  expect(scannedSerials('AB-12 cd\n')).toEqual(['AB', '12', 'cd'])
  expect(scannedSerials('--')).toEqual([])
})
