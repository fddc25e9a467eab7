import { callService } from '@/common/serviceClient'
import { StockServiceUrl } from '@/shared/services'
import { warehouseStatuses } from '@/shared/stock'
import type { Option } from './useCategoryOptions'

/** Fetches the warehouses in use as options. Returns undefined if the request fails. */
export async function fetchWarehouseOptions(): Promise<Option[] | undefined> {
  const fields = { status: warehouseStatuses.inUse }
  const reply = await callService(StockServiceUrl, 'GetWarehouseList', fields, { failed: 'silent' })
  if (!reply) return undefined
  const warehouses: { id: number; warehouse_name: string }[] = reply.WarehouseList || []
  return warehouses.map(({ id, warehouse_name }) => ({ value: id, label: warehouse_name }))
}
