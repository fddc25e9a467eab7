import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  logOperation,
  jsonPath,
  refuse,
  parsePage,
  toSearchTerm,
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
  /** Id of the warehouse where it is, or 0, and of the one that it has left last. */
  place: number
  left: number
}

/** SQL for the serial numbers with their current and last warehouse. */
const serialsWithWarehouse = `with serials as (
  select r.id, r.words, r.add_time, r.fields ->> ${jsonPath(serialNumber, 'serial_number')} as serial_number,
    r.fields ->> ${jsonPath(serialNumber, 'product_id')} as product_id, r.fields ->> ${jsonPath(serialNumber, 'product_name')} as product_name,
    coalesce((select e.party from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id
      group by +e.party having sum(e.quantity) > 0), 0) as place,
    coalesce((select e.party from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id
      and e.quantity < 0 order by e.date desc, e.record desc limit 1), 0) as left
  from records r where r.book = @book and r.kind = 'serialNumber' and r.deleted = 0
    and exists (select 1 from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id))`

function listSerialNumbers(
  { product_id, warehouse_id, status = '', keyword = '', ...page }: RequestFields,
  { book }: Context,
) {
  const product = Number(product_id) || 0
  const words = toSearchTerm(keyword)
  const warehouse = Number(warehouse_id) || 0
  const conditions = ['true']
  if (product) conditions.push('product_id = @product')
  if (words) conditions.push('instr(words, @words) > 0')
  if (status === '1') conditions.push('place > 0')
  if (status === '2') conditions.push('place = 0')
  // Shipped serial numbers are listed for every warehouse, since they can be returned to any.
  if (warehouse && status !== '2') conditions.push('place in (select value from json_each(@places))')
  const { size, offset } = parsePage(page)
  const warehouses = JSON.stringify(warehouse ? possibleSerialWarehouseIds(book, product, warehouse) : [])
  const values = { product, words, places: warehouses }
  const where = conditions.join(' and ')
  const [total] = book.unrestricted.query<{ count: number }>(
    `${serialsWithWarehouse} select count(*) as count from serials where ${where}`,
    values,
  )
  const rows = book.unrestricted.query<Row>(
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
  book.unrestricted
    .query<{ record: number }>(
      `select distinct record from effects where book = @book and ledger = 'serial' and item = @id and record <> @id
       order by date desc, record desc`,
      { id },
    )
    .map(({ record }) => book.unrestricted.get(stockStep, record))

type StepSerial = StockStep['lines'][number]['serials'][number]
/** Replaces a serial number in a stock step, or removes it if there is no replacement. */
const replaceInStep = (book: Book, step: StockStep, id: number, replacement?: StepSerial) =>
  book.patch(stockStep, step.id, {
    lines: step.lines.map((line) => ({
      ...line,
      serials: line.serials.flatMap((serial) =>
        serial.serial_id !== id ? [serial] : replacement ? [replacement] : [],
      ),
    })),
  })

/**
 * Corrects the serial number of a shipped piece. The replacement counts as shipped, and the old serial number is in stock
 * again.
 */
function replaceShippedSerial(book: Book, used: SerialNumber, serial_name: string) {
  const [lastStep] = listStepsOf(book, used)
  const replacement = findSerialNumber(book, used.product_id, serial_name)
  if (!lastStep || !replacement || !canLeaveWarehouse(book, replacement, lastStep.warehouse_id))
    refuse(`序列号${serial_name}不在该仓库的库存中`)
  replaceInStep(book, lastStep, used.id, {
    serial_id: replacement.id,
    serial_name,
    warehouse_id: replacement.currentWarehouseId,
  })
}

const getSerialInfo = (book: Book, id: string | undefined) => {
  const record = book.get(serialNumber, id)
  const warehouseId = findSerialNumber(book, record.product_id, record.serial_number)?.currentWarehouseId
  return {
    ...record,
    status: warehouseId ? 1 : 2,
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
      const names = new Map(
        context.book.unrestricted.all(warehouse).map(({ id, warehouse_name }) => [id, warehouse_name]),
      )
      return {
        ProductSNList: rows.map(
          ({ id, serial_number, product_id, product_name, add_time, place, left: unused }) => ({
            id,
            serial_number,
            product_id,
            product_name,
            add_time,
            warehouse_name: names.get(place || unused) ?? '',
            status: place ? '未使用' : '已使用',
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
    if (old.status === 2) replaceShippedSerial(book, old, newNumber)
    else {
      if (newNumber.includes(',')) refuse('序列号不能包含逗号')
      if (findSerialNumber(book, old.product_id, newNumber)) refuse(`序列号${newNumber}已存在`)
      const unused = book.unrestricted.first(serialNumber, {
        product_id: old.product_id,
        serial_number: newNumber,
      })
      if (unused) book.remove(serialNumber, unused.id)
      book.patchAsUser(serialNumber, old.id, { serial_number: newNumber })
      updateReferencedName(book.unrestricted, old.id, newNumber)
    }
    logOperation(book, '修改序列号', `${old.product_name} ${old.serial_number} → ${newNumber}`)
  }),

  /** Only the serial number is deleted. The piece stays in stock. */
  DeleteSerialNumber: actionWithRight('stock_product_list.edit', ({ SerialNumberId }, { book }) => {
    const serial = getSerialInfo(book, SerialNumberId)
    if (serial.status === 2) refuse('已使用的序列号不能删除')
    const steps = listStepsOf(book, serial)
    if (steps.length > 1) refuse('该序列号已有出入库记录,不能删除')
    for (const step of steps) replaceInStep(book, step, serial.id)
    if (serial.brings_itself) book.patchAsUser(serialNumber, serial.id, { brings_itself: 0 })
    logOperation(book, '删除序列号', `${serial.product_name} ${serial.serial_number}`)
  }),
} satisfies Actions
