import { storage } from '@/shell/storage'

/** A serial number in a list. */
export interface SerialRow {
  id: number
  serial_number: string
  product_name: string
  warehouse_name: string
  add_time: string
  status: string
}

/** Returns the storage key for the serial numbers of an order's line. They are stored there while its stock step is open. */
export const serialStorageKey = ({ id, product_id }: { id: unknown; product_id: unknown }) =>
  `stock_inout_sn_${id}_${product_id}`

/** Returns the serial numbers that a page has stored under `storageKey`, or [] if there are none. */
export const readStoredSerials = (storageKey: string): string[] =>
  storage
    .getFromThisWindow<(string | SerialRow)[]>(storageKey, [])
    .map((entry) => (typeof entry === 'string' ? entry : entry.serial_number).trim())
    .filter(Boolean)

/** Splits a scanned text into serial numbers. Everything except letters and digits separates them. */
export const parseScannedSerials = (code: string) => code.split(/[^A-Za-z0-9]+/).filter(Boolean)
