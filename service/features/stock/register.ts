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
  findSerial,
  liesIn,
  namePieces,
  placesFor,
  serialNumber,
  serialled,
  serialsIn,
} from '../../records/goods/serials'
import { type StockStep, stockStep } from '../../records/goods/steps'

interface Row {
  id: number
  serial_number: string
  product_id: number
  product_name: string
  add_time: string
  /** The warehouse in which it lies, or 0, and the one that it has left last. */
  place: number
  left: number
}

/** Serial numbers with where they are. */
const placed = `with serials as (
  select r.id, r.words, r.add_time, r.fields ->> ${jsonPath(serialNumber, 'serial_number')} as serial_number,
    r.fields ->> ${jsonPath(serialNumber, 'product_id')} as product_id, r.fields ->> ${jsonPath(serialNumber, 'product_name')} as product_name,
    coalesce((select e.party from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id
      group by +e.party having sum(e.quantity) > 0), 0) as place,
    coalesce((select e.party from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id
      and e.quantity < 0 order by e.date desc, e.record desc limit 1), 0) as left
  from records r where r.book = @book and r.kind = 'serialNumber' and r.deleted = 0
    and exists (select 1 from effects e where e.book = r.book and e.ledger = 'serial' and e.item = r.id))`

function list(
  { product_id, warehouse_id, status = '', keyword = '', ...page }: RequestFields,
  { book }: Context,
) {
  const product = Number(product_id) || 0
  const words = toSearchTerm(keyword)
  const place = Number(warehouse_id) || 0
  const tests = ['true']
  if (product) tests.push('product_id = @product')
  if (words) tests.push('instr(words, @words) > 0')
  if (status === '1') tests.push('place > 0')
  if (status === '2') tests.push('place = 0')
  // What has gone lies in no warehouse, and may come back into any.
  if (place && status !== '2') tests.push('place in (select value from json_each(@places))')
  const { size, offset } = parsePage(page)
  const places = JSON.stringify(place ? placesFor(book, product, place) : [])
  const values = { product, words, places }
  const where = tests.join(' and ')
  const [total] = book.unrestricted.query<{ count: number }>(
    `${placed} select count(*) as count from serials where ${where}`,
    values,
  )
  const rows = book.unrestricted.query<Row>(
    `${placed} select * from serials where ${where} order by id desc limit @size offset @offset`,
    { ...values, size, offset },
  )
  return { rows, count: total!.count }
}

function add(book: Book, { product_id, warehouse_id, serial_number = '' }: RequestFields) {
  const found = serialled(book, product_id)
  const serials = serialsIn(serial_number.split(','))
  if (!serials.length) refuse('请添加序列号')
  namePieces(book, found, book.get(warehouse, warehouse_id).id, serials)
  logOperation(book, '添加序列号', `${found.product_name} ${serials.join()}`.slice(0, 200))
}

/** The steps that have moved a serial number, the last one first. */
const movesOf = (book: Book, { id }: SerialNumber): StockStep[] =>
  book.unrestricted
    .query<{ record: number }>(
      `select distinct record from effects where book = @book and ledger = 'serial' and item = @id and record <> @id
       order by date desc, record desc`,
      { id },
    )
    .map(({ record }) => book.unrestricted.get(stockStep, record))

type Named = StockStep['lines'][number]['serials'][number]
/** Changes how a step names one of its serial numbers; nothing takes it out. */
const rename = (book: Book, step: StockStep, id: number, other?: Named) =>
  book.patch(stockStep, step.id, {
    lines: step.lines.map((line) => ({
      ...line,
      serials: line.serials.flatMap((each) => (each.serial_id !== id ? [each] : other ? [other] : [])),
    })),
  })

/** Another piece went out than was written down: it takes the place of the one that is still there. */
function swap(book: Book, used: SerialNumber, serial_name: string) {
  const [last] = movesOf(book, used)
  const other = findSerial(book, used.product_id, serial_name)
  if (!last || !other || !liesIn(book, other, last.warehouse_id))
    refuse(`序列号${serial_name}不在该仓库的库存中`)
  rename(book, last, used.id, { serial_id: other.id, serial_name, warehouse_id: other.place })
}

const info = (book: Book, id: string | undefined) => {
  const found = book.get(serialNumber, id)
  const place = findSerial(book, found.product_id, found.serial_number)?.place
  return {
    ...found,
    status: place ? 1 : 2,
    warehouse_id: place || movesOf(book, found)[0]?.warehouse_id || 0,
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
      const { rows, count } = list(fields, context)
      const names = new Map(
        context.book.unrestricted.all(warehouse).map(({ id, warehouse_name }) => [id, warehouse_name]),
      )
      return {
        ProductSNList: rows.map(({ id, serial_number, product_id, product_name, add_time, place, left }) => ({
          id,
          serial_number,
          product_id,
          product_name,
          add_time,
          warehouse_name: names.get(place || left) ?? '',
          status: place ? '未使用' : '已使用',
        })),
        RecordCount: count,
      }
    },
  ),

  GetSerialNumberInfo: actionWithRight('stock_product_list.view', ({ SerialNumberId }, { book }) => ({
    SerialNumberInfo: info(book, SerialNumberId),
  })),

  SaveSerialNumber: actionWithRight('stock_product_list.edit', (fields, { book }) => {
    const { SerialNumberId, serial_number = '' } = fields
    if (!(Number(SerialNumberId) > 0)) return add(book, fields)
    const old = info(book, SerialNumberId)
    const [typed = refuse('请填写序列号')] = serialsIn([serial_number])
    if (typed === old.serial_number) return
    if (old.status === 2) swap(book, old, typed)
    else {
      if (typed.includes(',')) refuse('序列号不能包含逗号')
      if (findSerial(book, old.product_id, typed)) refuse(`序列号${typed}已存在`)
      const left = book.unrestricted.first(serialNumber, { product_id: old.product_id, serial_number: typed })
      if (left) book.remove(serialNumber, left.id)
      book.patchAsUser(serialNumber, old.id, { serial_number: typed })
      updateReferencedName(book.unrestricted, old.id, typed)
    }
    logOperation(book, '修改序列号', `${old.product_name} ${old.serial_number} → ${typed}`)
  }),

  /** The piece stays where it lies, without a serial number. */
  DeleteSerialNumber: actionWithRight('stock_product_list.edit', ({ SerialNumberId }, { book }) => {
    const found = info(book, SerialNumberId)
    if (found.status === 2) refuse('已使用的序列号不能删除')
    const moves = movesOf(book, found)
    if (moves.length > 1) refuse('该序列号已有出入库记录,不能删除')
    for (const step of moves) rename(book, step, found.id)
    if (found.brings_itself) book.patchAsUser(serialNumber, found.id, { brings_itself: 0 })
    logOperation(book, '删除序列号', `${found.product_name} ${found.serial_number}`)
  }),
} satisfies Actions
