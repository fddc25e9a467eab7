import { serialStatuses } from '../../../src/shared/stock'
import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  logOperation,
  jsonPath,
  refuse,
  parsePage,
  keywordCondition,
} from '../../core'
import { updateReferencedName } from '../../core/references'
import { warehouse } from '../../records/goods/products'
import {
  type SerialNumber,
  findSerialNumber,
  canLeaveWarehouse,
  assignSerialNumbers,
  possibleSerialWarehouseIds,
  serialNumber,
  serialOrigins,
  requireProductWithSerials,
  parseSerialNumbers,
} from '../../records/goods/serialNumbers'
import { type StockStep, stockStep } from '../../records/goods/stockSteps'

interface Row {
  id: number
  serial_number: string
  product_id: number
  product_name: string
  add_time: string
  /** Id of the warehouse where it is, or 0. */
  current_warehouse: number
  /** Id of the warehouse that it has left last, or 0. */
  last_warehouse: number
}

/** SQL for the serial numbers with their current and last warehouse. */
const serialsWithWarehouse = `with serials as (
  select r.id, r.words, r.add_time, r.fields ->> ${jsonPath(serialNumber, 'serial_number')} as serial_number,
    r.fields ->> ${jsonPath(serialNumber, 'product_id')} as product_id, r.fields ->> ${jsonPath(serialNumber, 'product_name')} as product_name,
    coalesce((select e.party from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id
      group by +e.party having sum(e.quantity) > 0), 0) as current_warehouse,
    coalesce((select e.party from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id
      and e.quantity < 0 order by e.date desc, e.record desc limit 1), 0) as last_warehouse
  from records r where r.book = @book and r.kind = 'serialNumber' and r.deleted = 0
    and exists (select 1 from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id))`

function listSerialNumbers(
  { product_id, warehouse_id, status = '', ...fields }: RequestFields,
  { book }: Context,
) {
  const product = Number(product_id) || 0
  const warehouse = Number(warehouse_id) || 0
  const isForShipped = status === String(serialStatuses.shipped)
  const [matches, keyword] = keywordCondition(fields.keyword)
  const conditions = [matches]
  if (product) conditions.push('product_id = @product')
  if (status === String(serialStatuses.inStock)) conditions.push('current_warehouse > 0')
  if (isForShipped) conditions.push('current_warehouse = 0')
  // Shipped serial numbers are listed for every warehouse, since they can be returned to any.
  if (warehouse && !isForShipped)
    conditions.push('current_warehouse in (select value from json_each(@warehouses))')
  const where = conditions.join(' and ')
  const warehouseIds = warehouse ? possibleSerialWarehouseIds(book, product, warehouse) : []
  const values = { product, keyword, warehouses: JSON.stringify(warehouseIds) }
  const { size, offset } = parsePage(fields)
  const [total] = book.withHiddenRecords.query<{ count: number }>(
    `${serialsWithWarehouse} select count(*) as count from serials where ${where}`,
    values,
  )
  const rows = book.withHiddenRecords.query<Row>(
    `${serialsWithWarehouse} select * from serials where ${where} order by id desc limit @size offset @offset`,
    { ...values, size, offset },
  )
  return { rows, count: total!.count }
}

function assignNewSerials(book: Book, { product_id, warehouse_id, serial_number = '' }: RequestFields) {
  const record = requireProductWithSerials(book, product_id)
  const serials = parseSerialNumbers(serial_number.split(','))
  if (!serials.length) refuse('请添加序列号')
  assignSerialNumbers(book, record, book.get(warehouse, warehouse_id).id, serials)
  logOperation(book, '添加序列号', `${record.product_name} ${serials.join()}`.slice(0, 200))
}

/** Returns the stock steps that have moved a serial number, the latest first. */
const listStepsOf = (book: Book, { id }: SerialNumber): StockStep[] =>
  book.withHiddenRecords
    .query<{ record: number }>(
      `select distinct record from effects where book = @book and ledger = 'serial' and item = @id and record <> @id
       order by date desc, record desc`,
      { id },
    )
    .map(({ record }) => book.withHiddenRecords.get(stockStep, record))

type StepSerial = StockStep['lines'][number]['serials'][number]
/** Replaces a serial number in a stock step. An empty list of replacements removes it. */
function replaceInStep(book: Book, step: StockStep, serialId: number, replacements: StepSerial[]): void {
  const lines = step.lines.map((line) => ({
    ...line,
    serials: line.serials.flatMap((serial) => (serial.serial_id === serialId ? replacements : [serial])),
  }))
  // This changes no quantities.
  book.patch(stockStep, step.id, { lines }, { ignorePeriodLocks: true })
}

/**
 * Corrects the serial number of a shipped piece. The replacement counts as shipped, and the old serial number is in stock
 * again.
 */
function replaceShippedSerial(book: Book, shipped: SerialNumber, serial_name: string) {
  const [shipment] = listStepsOf(book, shipped)
  const replacement = findSerialNumber(book, shipped.product_id, serial_name)
  if (!shipment || !replacement || !canLeaveWarehouse(book, replacement, shipment.warehouse_id))
    refuse(`序列号${serial_name}不在该仓库的库存中`)
  replaceInStep(book, shipment, shipped.id, [
    { serial_id: replacement.id, serial_name, warehouse_id: replacement.currentWarehouseId },
  ])
}

/** Renames the serial number of a piece in stock, also in the stock steps that moved it. Refuses a number that is in use. */
function renameSerial(book: Book, { id, product_id }: SerialNumber, newNumber: string) {
  if (newNumber.includes(',')) refuse('序列号不能包含逗号')
  if (findSerialNumber(book, product_id, newNumber)) refuse(`序列号${newNumber}已存在`)
  // A record without stock movements may be left from an earlier entry.
  const unused = book.withHiddenRecords.first(serialNumber, { product_id, serial_number: newNumber })
  if (unused) book.remove(serialNumber, unused.id)
  book.patchAsUser(serialNumber, id, { serial_number: newNumber })
  updateReferencedName(book.withHiddenRecords, id, newNumber)
}

/** Returns a serial number with its status and its current warehouse, or the one from which it was shipped. */
const getSerialInfo = (book: Book, id: string | undefined) => {
  const record = book.get(serialNumber, id)
  const warehouseId = findSerialNumber(book, record.product_id, record.serial_number)?.currentWarehouseId
  return {
    ...record,
    status: warehouseId ? serialStatuses.inStock : serialStatuses.shipped,
    warehouse_id: warehouseId || listStepsOf(book, record)[0]?.warehouse_id || 0,
  }
}

export const StockService = {
  GetProductSNList: actionWithRight(
    [
      'stock_product_list.show',
      'stock_sale_list.edit',
      'member_sale_list.edit',
      'stock_sale_refund_list.edit',
      'stock_purchase_refund_list.edit',
      'stock_inbound_list.edit',
      'stock_outbound_list.edit',
    ],
    (fields, context) => {
      const { rows, count } = listSerialNumbers(fields, context)
      const warehouseNames = new Map(
        context.book.withHiddenRecords.all(warehouse).map(({ id, warehouse_name }) => [id, warehouse_name]),
      )
      return {
        ProductSNList: rows.map(
          ({ id, serial_number, product_id, product_name, add_time, current_warehouse, last_warehouse }) => ({
            id,
            serial_number,
            product_id,
            product_name,
            add_time,
            warehouse_name: warehouseNames.get(current_warehouse || last_warehouse) ?? '',
            status: current_warehouse ? '未使用' : '已使用',
          }),
        ),
        RecordCount: count,
      }
    },
  ),

  GetSerialNumberInfo: actionWithRight('stock_product_list.view', ({ SerialNumberId }, { book }) => ({
    SerialNumberInfo: getSerialInfo(book, SerialNumberId),
  })),

  SaveSerialNumber: actionWithRight('stock_product_list.edit', (fields, { book }) => {
    const { SerialNumberId, serial_number = '' } = fields
    if (!(Number(SerialNumberId) > 0)) return assignNewSerials(book, fields)
    const old = getSerialInfo(book, SerialNumberId)
    const [newNumber = refuse('请填写序列号')] = parseSerialNumbers([serial_number])
    if (newNumber === old.serial_number) return
    if (old.status === serialStatuses.shipped) replaceShippedSerial(book, old, newNumber)
    else renameSerial(book, old, newNumber)
    logOperation(book, '修改序列号', `${old.product_name} ${old.serial_number} → ${newNumber}`)
  }),

  /** Only the serial number is deleted. The piece stays in stock. */
  DeleteSerialNumber: actionWithRight('stock_product_list.edit', ({ SerialNumberId }, { book }) => {
    const serial = getSerialInfo(book, SerialNumberId)
    if (serial.status === serialStatuses.shipped) refuse('已使用的序列号不能删除')
    const steps = listStepsOf(book, serial)
    if (steps.length > 1) refuse('该序列号已有出入库记录,不能删除')
    // Without any posting, the serial number counts as unknown.
    for (const receipt of steps) replaceInStep(book, receipt, serial.id, [])
    if (serial.brings_itself !== serialOrigins.stockStep)
      book.patchAsUser(serialNumber, serial.id, { brings_itself: serialOrigins.stockStep })
    logOperation(book, '删除序列号', `${serial.product_name} ${serial.serial_number}`)
  }),
} satisfies Actions
