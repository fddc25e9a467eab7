import { type Actions, type Context, needs } from '../../actions'
import {
  type Book,
  type Request,
  attachments,
  balance,
  code,
  date as day,
  log,
  money,
  refuse,
  round,
  rows,
  upToDate,
  yuan,
} from '../../books'
import { advanceLeft, useAdvances } from '../../records/money/advanceUse'
import { category } from '../../records/basics/categories'
import { product } from '../../records/goods/products'
import { unitsOf } from '../../records/goods/goodsLines'
import { setOffCredit } from '../../records/money/credits'
import { creditOffset } from '../../records/money/offsets'
import { pettyCashAccount } from '../../records/money/settling'
import { pettyCashUse } from '../../records/money/loans'
import { takeStep, undoSteps } from '../../records/goods/steps'
import { costed } from '../../records/deals/costs'
import { type Document, dealt, stockModes } from '../../records/deals/documents'
import { type TradeSide, opTypeOf, tradeSides } from '../../records/deals/sides'

// The deal: what is paid at once becomes bills, what an advance or petty cash covers is used up, the rest is a debt, and
// the goods move or wait for it. All that belongs to the document, and goes when the deal is taken back.

const parts = rows({ paytype_id: code, money, charge_amount: money })

/** What is paid now, account by account, each with its charge. */
function payments({ name }: TradeSide, op_type: 1 | 2, fields: Request, total: number) {
  const amount = money.read(fields.amount ?? '', '金额')
  if (amount < 0) refuse('输入金额不能小于0')
  if (amount > total) refuse(`输入金额不能大于订单总额${yuan(total)}`)
  const several = parts.read(fields.paytype_list ?? '', 'paytype_list').filter((part) => part.money > 0)
  const one = {
    paytype_id: Number(fields.paytype_id) || 0,
    money: amount,
    charge_id: fields.charge_id,
    charge_amount: money.read(fields.charge_amount ?? '', '手续费'),
  }
  const paid = several.length ? several : amount ? [one] : []
  if (round(paid.reduce((sum, part) => sum + part.money, 0)) !== amount)
    refuse('订单金额与各账户金额之和不一致')
  for (const part of paid) {
    if (!(part.paytype_id > 0)) refuse('请选择支付账户')
    if (part.charge_amount < 0) refuse('手续费不能小于0')
    if (name === 'sales' && part.charge_amount > part.money) refuse('输入金额不能小于手续费')
  }
  if (paid.length && !Number(fields.category_id))
    refuse(name === 'sales' ? '请选择收入类别' : '请选择支出类别')
  // What comes back brings no charge.
  return { amount, paid: op_type === 1 ? paid : paid.map((part) => ({ ...part, charge_amount: 0 })) }
}

/** What covers the rest: the counterparty's advance, or the petty cash that the buyer holds. */
function covered(book: Book, side: TradeSide, document: Document, fields: Request, rest: number) {
  if (document.op_type !== 1 || rest <= 0) return { advance: 0, pettyCash: 0 }
  const from = (wanted: string | undefined, left: () => number, told: string) => {
    if (wanted !== '1') return 0
    const there = left()
    return there > 0 ? Math.min(rest, there) : refuse(told)
  }
  const advance = from(
    fields.is_pre_amount_offset,
    () => advanceLeft(book.whole, side.advances, document.payee_id),
    side.name === 'sales' ? '该来往单位没有可抵扣的预收货款' : '该来往单位没有可抵扣的预付货款',
  )
  const pettyCash =
    side.name === 'purchase' && !advance
      ? from(
          fields.is_petty_cash_offset,
          () => balance(book.whole, 'petty_cash', { party: document.employee_id || -1 }).amount,
          '该员工没有可抵扣的备用金',
        )
      : 0
  return { advance, pettyCash }
}

type Closing = Pick<Context, 'book' | 'settings'>

/** Makes the deal of a document, as the finance step sends it; gives the document as it stands then. */
export function closeDeal(context: Closing, side: TradeSide, fields: Request): Document {
  const { book, settings } = context
  const { kind, bills, debts, advances } = side
  const document = book.get(kind, fields[side.id])
  const { id, order_no, total_amount, payee_id } = document
  const op_type = opTypeOf(document)
  upToDate(document, fields)
  if (document.order_status === dealt.closed) refuse('该订单已成交,不能重复处理')
  if (document.audit_status !== 3) refuse('该订单尚未审核通过')

  const { amount, paid } = payments(side, op_type, fields, total_amount)
  const { advance, pettyCash } = covered(book, side, document, fields, round(total_amount - amount))
  const rest = round(total_amount - amount - advance - pettyCash)
  const sign = op_type === 1 ? 1 : -1
  const date = day.read(fields.date || document.date, 'date')
  const { payee_project_id, project_id, department_id, employee_id } = document
  const common = {
    date,
    payee_id,
    payee_project_id,
    project_id,
    department_id,
    is_need_invoice: fields.is_need_invoice ?? 0,
  }

  const attach_list = attachments.gather!(fields) ?? []
  const filed = {
    ...common,
    category_id: fields.category_id,
    category_id2: fields.category_id2 || 0,
    sponsor_id: fields.sponsor_id || 0,
    detail: [order_no, document.remark].filter(Boolean).join(' '),
  }
  const made = book.own(document, bills.kind, [
    ...paid.map((part, place) => ({
      ...filed,
      ...part,
      money: sign * part.money,
      attach_list: (place ? [] : attach_list) as never,
    })),
    ...(pettyCash ? [{ ...filed, employee_id, paytype_id: pettyCashAccount, money: pettyCash }] : []),
  ])
  if (pettyCash) {
    const use = { category_id: 4, employee_id, money: pettyCash, date, remark: order_no }
    book.own(made.at(-1)!, pettyCashUse, [use])
  }
  if (advance)
    useAdvances(book, advances, document, [{ payee_id, amount: advance, date, detail: order_no, project_id }])

  const [debt] = book.own(
    document,
    debts.kind,
    rest
      ? [
          {
            ...common,
            amount: sign * rest,
            account_period: fields.account_period || '',
            category_id: debtCategory(book, side),
            remark: order_no,
          },
        ]
      : [],
  )

  const stock_mode =
    settings[side.mode] === 2
      ? stockModes.none
      : settings.inventory_in_out === 1
        ? stockModes.waits
        : stockModes.atOnce
  const closed = book.patch(kind, id, {
    order_status: dealt.closed,
    debt_id: debt?.id ?? 0,
    stock_mode,
    product_list:
      side.name === 'sales' ? costed(book, document, settings.sales_order_cost_type) : document.product_list,
  })
  if (debt && op_type === 2) {
    const source = document.relation_id ? book.whole.find(kind, document.relation_id) : undefined
    setOffCredit(book, debts, debt.id, { first: source?.debt_id, owner: closed })
  }
  if (stock_mode === stockModes.atOnce) takeStep(book, side.moves[op_type], closed)
  if (side.name === 'purchase' && op_type === 1 && settings.purchased_sync_price === 1)
    keepPrices(book, closed)
  log(book, `${kind.titles![op_type]}成交`, order_no)
  return book.whole.get(kind, id)
}

/** Goods on credit stand under what the book calls them, or else under its first category. */
function debtCategory(book: Book, { debtType: category_type }: TradeSide) {
  const goods = book.whole.first(category, { category_type, category_name: '货款' })
  return (goods ?? book.whole.first(category, { category_type }))?.id ?? 0
}

/** The latest purchase price of a product becomes its own, unit by unit. */
function keepPrices(book: Book, { product_list }: Document): void {
  for (const { product_id, unit, purchase_price } of product_list) {
    const found = book.whole.get(product, product_id, true)
    const place = unitsOf(found).find((each) => each.unit === unit)?.place
    if (place === undefined || !purchase_price) continue
    const field = place ? (`vice_unit_purchase_price${place}` as const) : 'purchase_price'
    if (found[field] !== purchase_price) book.patch(product, product_id, { [field]: purchase_price })
  }
}

/** Takes the deal back, and all that it has booked. What has been settled or used since has to be taken back before. */
function revoke({ book }: Context, side: TradeSide, fields: Request): void {
  const { kind, bills, debts, advances } = side
  const document = book.get(kind, fields[side.id])
  upToDate(document, fields)
  if (document.order_status !== dealt.closed) refuse('该订单尚未成交')
  if (book.whole.total(kind, { where: { relation_id: document.id } }).count)
    refuse('该订单已有退货单,不能变更订单状态')
  undoSteps(book, document)
  book.own(document, creditOffset, [])
  useAdvances(book, advances, document, [])
  book.own(document, bills.kind, [])
  book.own(document, debts.kind, [])
  book.patch(kind, document.id, { order_status: dealt.intended, debt_id: 0, stock_mode: 0 })
  log(book, `${kind.titles![opTypeOf(document)]}变更为意向订单`, document.order_no)
}

const paying =
  (side: TradeSide) =>
  (fields: Request, { book }: Context) =>
    `${side.modules[opTypeOf(book.find(side.kind, fields[side.id]) ?? fields)]}.payment` as const

export const StockService = {
  SalesPayment: needs(
    paying(tradeSides.sales),
    (fields, context) => void closeDeal(context, tradeSides.sales, fields),
  ),
  PurchasePayment: needs(
    paying(tradeSides.purchase),
    (fields, context) => void closeDeal(context, tradeSides.purchase, fields),
  ),
  RevokeSales: needs(paying(tradeSides.sales), (fields, context) =>
    revoke(context, tradeSides.sales, fields),
  ),
  RevokePurchase: needs(paying(tradeSides.purchase), (fields, context) =>
    revoke(context, tradeSides.purchase, fields),
  ),
} satisfies Actions
