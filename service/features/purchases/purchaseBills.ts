import { type Actions, type Context, actionWithRight, canOpen } from '../../actions'
import {
  type RequestFields,
  allowedActions,
  balance,
  kinds,
  parseList,
  refuse,
  round,
  user as users,
} from '../../core'
import { product } from '../../records/goods/products'
import { priceVisibility } from '../../records/goods/productReply'
import { isKeptInStock } from '../../records/goods/stockLedger'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import { type PurchaseBill, purchaseBill } from '../../records/deals/purchaseBills'

/** Values of the field `bought` by the status filter of the list. Other filters match all lines. */
const boughtByStatus: Record<string, number> = { 1: 0, 2: 1 }

/**
 * Returns which order (1) or contract (2) has bought lines of the purchase list, by the id of the line. Its id is 0 if the
 * user can't open it.
 */
function findPurchases(context: Context, ids: number[]) {
  const { unrestricted } = context.book
  const rows = unrestricted.query<{ item: number; id: number; kind: string }>(
    `select item, record as id, kind from effects join records on records.id = record
     where effects.book = @book and ledger = 'bought' and item in (select value from json_each(@ids))
     group by item, record having sum(effects.quantity) > 0`,
    { ids: JSON.stringify(ids) },
  )
  return new Map(
    rows.map(({ item, id, kind: name }) => {
      const kind = kinds.get(name)!
      const purchase_id = canOpen(context, kind, unrestricted.get(kind, id)) ? id : 0
      return [item, { purchase_id, relation_type: name === 'purchase' ? 1 : 2 }]
    }),
  )
}

/** Converts lines of the purchase list for replies, with the stock in their unit. */
function toBillReplies(context: Context, bills: PurchaseBill[]) {
  const { book, hasRight } = context
  const canSeeAmounts =
    priceVisibility(context).purchase ||
    hasRight('stock_purchase_list.viewfinanceinfo') ||
    hasRight('stock_purchase_bill.viewfinanceinfo')
  const purchases = findPurchases(
    context,
    bills.map(({ id }) => id),
  )
  const decimalsOf = unitDecimalsLookup(book)
  return bills.map((bill) => {
    const { measured: _, bought, ...shown } = bill
    const purchase = purchases.get(bill.id)
    const quantityInStock = isKeptInStock(bill.product_type)
      ? balance(book.unrestricted, 'stock', { item: bill.product_id }).quantity
      : 0
    return {
      ...shown,
      ...(!canSeeAmounts && { purchase_price: '', amount: '' }),
      status: bought ? 2 : 1,
      status_cn: bought ? '已采购' : '待采购',
      relation_type: purchase?.relation_type ?? 0,
      purchase_id: purchase?.purchase_id ?? 0,
      stock_count: round(quantityInStock / (bill.ratio || 1), 6),
      allow_decimal: decimalsOf(bill.unit, book.unrestricted.get(product, bill.product_id, true).unit),
    }
  })
}

export const StockService = {
  GetPurchaseBillList: actionWithRight('stock_purchase_bill.show', (fields, context) => {
    const { payee_id, project_id, employee_id, department_id, status = '', keyword } = fields
    const above0 = (id?: string) => (Number(id) > 0 ? id : '')
    const { rows, count } = context.book.list(purchaseBill, {
      where: {
        payee_id: above0(payee_id),
        project_id: above0(project_id),
        employee_id: above0(employee_id),
        department_id: above0(department_id),
        bought: boughtByStatus[status] ?? '',
      },
      keyword,
      page: fields,
    })
    return { PurchaseBillList: toBillReplies(context, rows), RecordCount: count }
  }),

  GetPurchaseBillInfo: actionWithRight('stock_purchase_bill.show', ({ bill_id }, context) => {
    const { book, company, hasRight } = context
    const bill = book.get(purchaseBill, bill_id)
    const maker = company.find(users, bill.user_id, true)
    return {
      BillInfo: {
        ...toBillReplies(context, [bill])[0],
        user_name: maker?.real_name || maker?.user_name || '',
        action_list: allowedActions(book, purchaseBill, bill, hasRight),
      },
    }
  }),

  SavePurchaseBill: actionWithRight(
    ({ bill_id }: RequestFields) =>
      Number(bill_id) > 0 ? 'stock_purchase_bill.edit' : 'stock_purchase_bill.add',
    ({ bill_id, productId, ...fields }, { book }) => ({
      id: book.save(purchaseBill, { ...fields, ...(productId && { product_id: productId }) }, bill_id).id,
    }),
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

  DeletePurchaseBill: actionWithRight('stock_purchase_bill.delete', ({ bill_id }, { book }) =>
    book.remove(purchaseBill, bill_id),
  ),
} satisfies Actions
