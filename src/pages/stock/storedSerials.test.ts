import { expect, test } from 'vitest'
import { emptyStorage } from '@/common/session.fixture'
import { storage } from '@/shell/storage'
import { parseScannedSerials, readStoredSerials } from './storedSerials'

test('reads typed, selected and scanned serial numbers', () => {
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
    expect(readStoredSerials('stock_inout_sn_1_2')).toEqual(serials)
  }
  // Ignores values that a previous session has left in the storage.
  localStorage.setItem('stock_inout_sn_1_3', '["D"]')
  expect(readStoredSerials('stock_inout_sn_1_3')).toEqual([])
  expect(parseScannedSerials('AB-12 cd\n')).toEqual(['AB', '12', 'cd'])
  expect(parseScannedSerials('--')).toEqual([])
})
