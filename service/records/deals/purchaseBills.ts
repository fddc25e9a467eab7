import { calculateDocumentTotals } from '../../../src/shared/documentTotals'
import {
  type Book,
  type Effect,
  type StoredRecord,
  defineKind,
  defineLedger,
  fromLedger,
  money,
  price,
  rate,
  refuse,
  round,
  text,
} from '../../core'
import { accountingDimensions } from '../masterData/accountingDimensions'
import { goodsLineFields, quantityInBaseUnit, resolveLineUnits } from '../goods/goodsLines'

/** The smallest quantity that a ledger can store. */
const smallestQuantity = 0.000001

/**
 * Line of the purchase list: goods that an employee wants to have bought. It is done when purchases and contracts contain the
 * whole quantity.
 */
export const purchaseBill = defineKind(
  'purchaseBill',
  {
    ...goodsLineFields,
    ...accountingDimensions,
    employee_name: text,
    purchase_price: price,
    /** In percent. */
    tax_rate: rate,
    amount: money,
    remark: text,
    /** Quantity that isn't bought yet, in base units. 0 or negative: the line is done. */
    to_buy: fromLedger('purchaseList', 'quantity'),
  },
  {
    title: '采购清单',
    dataset: 'purchase',
    module: 'stock_purchase_bill',
    required: { product_id: '请添加产品' },
    searchFields: ['product_name', 'spec', 'remark', 'payee_name', 'project_name', 'employee_name'],
    lockReason: ({ to_buy }) => (to_buy > 0 ? undefined : '该产品已采购,不能修改'),
    deriveFields(bill, book) {
      const { purchase_price, tax_rate, quantity } = bill
      if (purchase_price < 0 || quantity < 0) refuse('采购数量和采购价不能小于0')
      const { total } = calculateDocumentTotals([{ price: purchase_price, rate: tax_rate, quantity }])
      return { ...resolveLineUnits(book, [bill])[0]!, amount: total }
    },
    // A line without a quantity isn't done either, until a purchase contains it.
    effects: (line) => [
      { ledger: 'purchaseList', item: line.id, quantity: quantityInBaseUnit(line) || smallestQuantity },
    ],
  },
)
export type PurchaseBill = StoredRecord<(typeof purchaseBill)['shape']>

/** Returns the quantities of a line that are bought and not bought yet, in the unit of the line. */
export function purchaseProgress(line: PurchaseBill) {
  const { quantity, ratio, to_buy } = line
  const boughtPieces = quantityInBaseUnit(line) - to_buy
  return {
    bought: Math.max(0, round(boughtPieces / (ratio || 1), 6)),
    waiting: Math.min(quantity, Math.max(0, round(to_buy / (ratio || 1), 6))),
  }
}

// Quantity of a line of the purchase list that isn't bought yet, in base units. The item is the line. Each purchase subtracts
// its quantity, and adds 1 to the amount, which counts the purchases. More than the wanted quantity may be bought, but not by
// a further purchase after the line was done.
defineLedger('purchaseList', ({ now, before, item, book }) => {
  const isTakenAgain = now.amount > before.amount && before.amount > 0
  if (!isTakenAgain || before.quantity > 0) return
  return `采购清单中的${describeLine(book.find(purchaseBill, item, { includeDeleted: true }))}已被采购,请删除该行`
})
const describeLine = (line: PurchaseBill | undefined) =>
  line ? `[${line.product_name}]${line.quantity}${line.unit}` : '产品'

/** Returns the ledger postings of lines that buy goods of the purchase list. `bill_id` is the line of the list, or 0. */
export const purchaseListEffects = (
  lines: { bill_id: number; quantity: number; ratio: number }[],
): Effect[] =>
  lines
    .filter(({ bill_id }) => bill_id)
    .map((line) => ({
      ledger: 'purchaseList',
      item: line.bill_id,
      quantity: -quantityInBaseUnit(line),
      amount: 1,
    }))

/**
 * Returns the reference of a request line to the purchase list as `{ bill_id }`, or {} if the request contains none: a stored
 * line then keeps its reference.
 *
 * `waiting_quantity` is what was left to buy when the user selected the line. If colleagues have bought a part since, the
 * request is refused if it contains more than what is left now.
 */
export function parsePurchaseListReference(
  book: Book,
  { bill_id, waiting_quantity, quantity, unit }: Record<string, unknown>,
): { bill_id?: number } {
  if (!(Number(bill_id) > 0)) return {}
  const wanted = book.withHiddenRecords.find(purchaseBill, Number(bill_id))
  if (wanted && wanted.unit === unit) {
    const { waiting } = purchaseProgress(wanted)
    const wasBoughtMeanwhile = waiting > 0 && waiting < Number(waiting_quantity)
    if (wasBoughtMeanwhile && Number(quantity) > waiting)
      refuse(`采购清单中的[${wanted.product_name}]只剩${waiting}${wanted.unit}待采购,请修改数量`)
  }
  return { bill_id: Number(bill_id) }
}
