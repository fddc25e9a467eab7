import { storage } from '@/shell/storage'

/** A serial number as the register lists it. */
export interface SerialRow {
  id: number
  serial_number: string
  product_name: string
  warehouse_name: string
  add_time: string
  status: string
}

/** The key under which the serial numbers of an order's line lie while its stock step is open. */
export const lineKey = ({ id, product_id }: { id: unknown; product_id: unknown }) =>
  `stock_inout_sn_${id}_${product_id}`

/** What lies under a key: rows that were picked, or texts that were typed. Blank ones count for nothing. */
export const serialsUnder = (key: string): string[] =>
  storage
    .getFromThisWindow<(string | SerialRow)[]>(key, [])
    .map((each) => (typeof each === 'string' ? each : each.serial_number).trim())
    .filter(Boolean)

/** The serial numbers in a scanned text: whatever is neither a letter nor a digit stands between them. */
export const scannedSerials = (code: string) => code.split(/[^A-Za-z0-9]+/).filter(Boolean)
