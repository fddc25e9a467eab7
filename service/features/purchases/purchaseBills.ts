import { purchaseLineStatuses, purchaseSources } from '../../../src/shared/purchaseList'
import { type Actions, type Context, actionWithRight, canOpen } from '../../actions'
import {
  type RequestFields,
  allowedActions,
  balance,
  kinds,
  parseList,
  refuse,
  round,
  positiveId,
} from '../../core'
import { getProduct } from '../../records/goods/products'
import { priceVisibility } from '../../records/goods/productReply'
import { isKeptInStock } from '../../records/goods/stockLedger'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import { type PurchaseBill, purchaseBill, purchaseProgress } from '../../records/deals/purchaseBills'
import { creatorName } from '../../records/office/users'

/** Criteria for the field `to_buy` by the status filter of the list. Other filters match all lines. */
const toBuyByStatus: Record<string, { from?: number; to?: number; not?: number }> = {
  [purchaseLineStatuses.toBuy]: { from: 0, not: 0 },
  [purchaseLineStatuses.bought]: { to: 0 },
}

/**
 * Returns the latest purchase or contract that has bought goods of each line of the purchase list, by the id of the line.
 * `purchase_id` is 0 if the user can't open it.
 */
function findPurchases(context: Context, lineIds: number[]) {
  const { withHiddenRecords } = context.book
  const rows = withHiddenRecords.query<{ lineId: number; dealId: number; kindName: string }>(
    `select item as lineId, record as dealId, kind as kindName from effects join records on records.id = record
     where effects.book = @book and ledger = 'purchaseList' and item in (select value from json_each(@lineIds))
       and record <> item
     group by item, record having sum(effects.quantity) < 0 order by record`,
    { lineIds: JSON.stringify(lineIds) },
  )
  return new Map(
    rows.map(({ lineId, dealId, kindName }) => {
      const kind = kinds.get(kindName)!
      const purchase_id = canOpen(context, kind, withHiddenRecords.get(kind, dealId)) ? dealId : 0
      const relation_type = kindName === 'purchase' ? purchaseSources.purchase : purchaseSources.contract
      return [lineId, { purchase_id, relation_type }]
    }),
  )
}

/** Converts lines of the purchase list for replies, with the stock in their unit. */
function toBillReplies(context: Context, purchaseListLines: PurchaseBill[]) {
  const { book, hasRight } = context
  const canSeeAmounts =
    priceVisibility(context).purchase ||
    hasRight('stock_purchase_list.viewfinanceinfo') ||
    hasRight('stock_purchase_bill.viewfinanceinfo')
  const purchasesByLine = findPurchases(
    context,
    purchaseListLines.map(({ id }) => id),
  )
  const decimalsOf = unitDecimalsLookup(book)
  return purchaseListLines.map((line) => {
    const { measured: _, to_buy, ...shownFields } = line
    const progress = purchaseProgress(line)
    const purchase = purchasesByLine.get(line.id)
    const lineProduct = getProduct(book, line.product_id)
    const quantityInStock = isKeptInStock(line.product_type)
      ? balance(book.withHiddenRecords, 'stock', { item: line.product_id }).quantity
      : 0
    return {
      ...shownFields,
      ...(!canSeeAmounts && { purchase_price: '', amount: '' }),
      status: to_buy > 0 ? purchaseLineStatuses.toBuy : purchaseLineStatuses.bought,
      status_cn: to_buy > 0 ? '待采购' : '已采购',
      bought_quantity: progress.bought,
      waiting_quantity: progress.waiting,
      relation_type: purchase?.relation_type ?? 0,
      purchase_id: purchase?.purchase_id ?? 0,
      stock_count: round(quantityInStock / (line.ratio || 1), 6), // in the unit of the line
      allow_decimal: decimalsOf(line.unit, lineProduct.unit),
    }
  })
}

export const StockService = {
  GetPurchaseBillList: actionWithRight('stock_purchase_bill.show', (fields, context) => {
    const { payee_id, project_id, employee_id, department_id, status = '', keyword } = fields
    const { rows, count } = context.book.list(purchaseBill, {
      where: {
        payee_id: positiveId(payee_id),
        project_id: positiveId(project_id),
        employee_id: positiveId(employee_id),
        department_id: positiveId(department_id),
        to_buy: toBuyByStatus[status] ?? '',
      },
      keyword,
      page: fields,
    })
    return { PurchaseBillList: toBillReplies(context, rows), RecordCount: count }
  }),

  GetPurchaseBillInfo: actionWithRight('stock_purchase_bill.show', ({ bill_id }, context) => {
    const { book, company, hasRight } = context
    const bill = book.get(purchaseBill, bill_id)
    return {
      BillInfo: {
        ...toBillReplies(context, [bill])[0],
        user_name: creatorName(company, bill),
        action_list: allowedActions(book, purchaseBill, bill, hasRight),
      },
    }
  }),

  SavePurchaseBill: actionWithRight(
    ({ bill_id }: RequestFields) =>
      Number(bill_id) > 0 ? 'stock_purchase_bill.edit' : 'stock_purchase_bill.add',
    ({ bill_id, productId, ...fields }, { book }) => {
      const stored = Number(bill_id) > 0 ? book.get(purchaseBill, bill_id) : undefined
      const hasNewProduct = !!productId && Number(productId) !== stored?.product_id
      if (stored && hasNewProduct && purchaseProgress(stored).bought) refuse('该产品已采购,不能修改')
      return {
        id: book.save(purchaseBill, { ...fields, ...(productId && { product_id: productId }) }, bill_id).id,
      }
    },
  ),

  /** Adds a line for each product of the request. All get the same supplier, project and employee. */
  BatchSavePurchaseBill: actionWithRight(
    'stock_purchase_bill.add',
    ({ product_data, ...common }, { book }) => {
      const lines = parseList(product_data ?? '', 'product_data') as Record<string, unknown>[]
      if (!lines.length) refuse('请添加产品')
      const [first] = lines.map(({ id: _, ...line }) => book.save(purchaseBill, { ...common, ...line }))
      return { id: first!.id }
    },
  ),

  /** Deletes a line. Of a line that was partly bought, only the rest is deleted: the line is done then. */
  DeletePurchaseBill: actionWithRight('stock_purchase_bill.delete', ({ bill_id }, { book }) => {
    const { bought, waiting } = purchaseProgress(book.get(purchaseBill, bill_id))
    if (bought && waiting) book.save(purchaseBill, { quantity: bought }, bill_id)
    else book.remove(purchaseBill, bill_id)
  }),
} satisfies Actions
