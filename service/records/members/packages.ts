import {
  type Book,
  type StoredRecord,
  attachments,
  balance,
  balancesBy,
  int,
  date,
  fromLedger,
  idOf,
  jsonPath,
  defineKind,
  defineLedger,
  rowsWithIds,
  notBelow0,
  price,
  quantity,
  refuse,
  round,
  rows,
  text,
} from '../../core'
import { productTypes } from '../../../src/shared/comeTypes'
import { isReturn } from '../../../src/shared/documents'
import { isSettingOn } from '../../../src/shared/settings'
import { stockFlows, warehouseStatuses } from '../../../src/shared/stock'
import { type Document, type DocumentLine, sales } from '../deals/documents'
import { findCost } from '../goods/costs'
import { findProductUnit, quantityInBaseUnit, stockMovementQuantity } from '../goods/goodsLines'
import { product, warehouse, getProduct } from '../goods/products'
import { requireMember } from './members'

// Packages that members have bought. Each line of a package allows a number of uses of a product or service. The ledger
// 'packageUses' counts the remaining uses: its item is the package, its party the line.

defineLedger(
  'packageUses',
  notBelow0(
    ({ before, now }) =>
      `套餐项目仅剩${before.quantity}次,不足以扣除${round(before.quantity - now.quantity, 6)}次`,
  ),
)

/** `last_day` of packages that never expire. */
const noExpiry = '9999-12-31'

const productFields = {
  product_name: text,
  spec: text,
  unit: text,
  quantity,
}

/** A package that a member has bought, with the uses and the expiry date that the product had at that time. */
export const memberPackage = defineKind(
  'memberPackage',
  {
    payee_id: idOf('counterparty'),
    payee_name: text,
    product_id: idOf('product', { hasFixedName: true }),
    product_name: text,
    sale_price: price,
    date,
    last_day: { ...date, default: noExpiry },
    /** Id of the order line that sold the package. */
    line_id: int,
    product_list: rowsWithIds({ product_id: idOf('product', { hasFixedName: true }), ...productFields }),
    remain_quantity: fromLedger('packageUses', 'quantity'),
  },
  {
    title: '会员套餐',
    dataset: 'memberLedger',
    module: 'package_list',
    hasPeriodLocks: false,
    // Only approved orders sell packages. The member can still use them while the order is corrected and awaits approval again.
    staysInEffect: () => true,
    effects: ({ id: item, product_list }) =>
      product_list.map(({ id: party, quantity }) => ({ ledger: 'packageUses', item, party, quantity })),
  },
)
export type MemberPackage = StoredRecord<(typeof memberPackage)['shape']>

/**
 * Returns the `where` filter for packages that a member can use on `today`: not expired, and with uses left. Without
 * `memberId`, nothing matches.
 */
export const usablePackageFilter = (memberId: number | string | undefined, today: string) => ({
  payee_id: Number(memberId) || -1,
  last_day: { from: today },
  remain_quantity: { from: 0.000001 },
})
/** Counts a member's packages that haven't expired on `today` and have uses left. */
export const countUsablePackages = (book: Book, memberId: number, today: string): number =>
  book.withHiddenRecords.totals(memberPackage, { where: usablePackageFilter(memberId, today) }).count

/** Returns the last day of a package as the app shows it: the date, or '永久有效' if it never expires. */
export const lastDayText = ({ last_day }: MemberPackage) => (last_day === noExpiry ? '永久有效' : last_day)

/** The uses of a member's packages during one visit. */
export const packageUse = defineKind(
  'packageUse',
  {
    date,
    payee_id: idOf('counterparty'),
    payee_name: text,
    project_id: idOf('project'),
    project_name: text,
    remark: text,
    product_list: rows({
      package_id: idOf('memberPackage'),
      line_id: int,
      ...productFields,
      product_id: idOf('product', { hasFixedName: true }),
      /** Quantity that leaves the stock, in base units. 0 for services. */
      count: quantity,
      /** Warehouse that the goods leave. */
      warehouse_id: idOf('warehouse'),
    }),
    /** Total number of uses. */
    uses: quantity,
    attach_list: attachments,
  },
  {
    title: '套餐消费',
    dataset: 'memberLedger',
    module: 'billing_cashier',
    required: { date: '请选择消费日期', payee_id: '请选择会员', product_list: '请选择套餐消费项目' },
    searchFields: ['payee_name', 'project_name', 'remark'],
    // Not money, but lists add up this column.
    charge_amount: 'uses',
    deriveFields(visit, book) {
      const usedLines = visit.product_list.map((use) => ({ ...use, ...getUsableLine(book, visit, use) }))
      const product_list = limitToStock(book, usedLines)
      return {
        product_list,
        uses: round(
          product_list.reduce((sum, { quantity }) => sum + quantity, 0),
          6,
        ),
      }
    },
    effects: ({ product_list }) =>
      product_list.flatMap(({ package_id, line_id, quantity, product_id, count, warehouse_id }) => [
        { ledger: 'packageUses', item: package_id, party: line_id, quantity: -quantity },
        // The sale of the package already contains the cost of these goods, so they have no amount.
        ...(count
          ? [
              {
                ledger: 'stock',
                item: product_id,
                party: warehouse_id,
                quantity: -count,
                flow: stockFlows.packageUse,
              },
            ]
          : []),
      ]),
  },
)

/**
 * Returns the product of a used package line, and what leaves the stock. Refuses a line of another member and an expired
 * package.
 */
function getUsableLine(
  book: Book,
  { payee_id, project_id: shopId, date }: { payee_id: number; project_id: number; date: string },
  { package_id, line_id, quantity }: { package_id: number; line_id: number; quantity: number },
) {
  const usedPackage = book.get(memberPackage, package_id)
  const line = usedPackage.product_list.find(({ id }) => id === line_id)
  if (usedPackage.payee_id !== payee_id || !line) refuse('所选套餐项目不属于该会员')
  const { product_id, product_name, spec, unit } = line
  if (quantity <= 0) refuse(`[${product_name}]消费次数不能为0`)
  if (date > usedPackage.last_day) refuse(`[${usedPackage.product_name}]已于${usedPackage.last_day}到期`)
  const movement = getStockMovement(book, shopId, { product_id, unit, quantity })
  return { product_id, product_name, spec, unit, ...movement }
}

/**
 * Returns which goods a used package line takes out of the stock. They leave the warehouse from which the shop has sold goods
 * last. If that hasn't enough of them or isn't in use any more, they leave the first one that has. Nothing moves if the company
 * doesn't deduct sold goods from the stock.
 */
function getStockMovement(
  book: Book,
  shopId: number,
  { product_id, unit, quantity }: { product_id: number; unit: string; quantity: number },
): { count: number; warehouse_id: number } {
  const usedProduct = book.get(product, product_id, { includeDeleted: true })
  const { product_type } = usedProduct
  const ratio = findProductUnit(usedProduct, unit)?.ratio ?? 1
  const count = stockMovementQuantity({ product_type, quantity, ratio })
  if (!count || !isSettingOn(book.settings, 'sales_inventory_mode')) return { count: 0, warehouse_id: 0 }

  // Sales of services alone may have any warehouse, so they don't count.
  const [latestSale] = book.withHiddenRecords.query<{ warehouse_id: number }>(
    `select fields ->> ${jsonPath(sales, 'warehouse_id')} as warehouse_id from records as sale
     where book = @book and kind = 'sales' and deleted = 0 and project_id = @shopId and project_id > 0
       and exists (select 1 from records
         where owner_id = sale.id and owner_id > 0 and kind = 'stockStep' and deleted = 0)
     order by date desc, id desc limit 1`,
    { shopId },
  )
  const isOfShop = ({ id }: { id: number }) => id === latestSale?.warehouse_id
  const warehouses = book
    .all(warehouse, { where: { status: warehouseStatuses.inUse }, order: 'sort_id' })
    .toSorted((a, b) => Number(isOfShop(b)) - Number(isOfShop(a)))
  const hasGoods = ({ id: party }: { id: number }) =>
    balance(book, 'stock', { item: product_id, party }).quantity >= count
  const source = warehouses.find(hasGoods) ?? warehouses[0]
  return source ? { count, warehouse_id: source.id } : { count: 0, warehouse_id: 0 }
}

/**
 * Limits the goods that leave the stock to those that are there, unless the company allows a negative stock. The member has
 * already paid for them, so his visit isn't refused.
 */
function limitToStock<Line extends { product_id: number; warehouse_id: number; count: number }>(
  book: Book,
  lines: Line[],
): Line[] {
  if (isSettingOn(book.settings, 'sales_minus')) return lines
  const remainingStock = new Map<string, number>()
  return lines.map((line) => {
    const { product_id: item, warehouse_id: party } = line
    const place = `${item} ${party}`
    const inStock = remainingStock.get(place) ?? Math.max(0, balance(book, 'stock', { item, party }).quantity)
    const count = Math.min(line.count, inStock)
    remainingStock.set(place, round(inStock - count, 6))
    return { ...line, count }
  })
}

/** A package that the member has returned. Its remaining uses are removed. */
export const packageReturn = defineKind(
  'packageReturn',
  { date, package_id: idOf('memberPackage'), product_list: rows({ line_id: int, quantity }) },
  {
    title: '套餐退货',
    dataset: 'memberLedger',
    effects: ({ package_id: item, product_list }) =>
      product_list.map(({ line_id: party, quantity }) => ({
        ledger: 'packageUses',
        item,
        party,
        quantity: -quantity,
      })),
  },
)

/** Most packages that one order line can sell. Each becomes a record. */
const maxPackagesPerLine = 1000

interface PackageLine {
  line: DocumentLine
  packageCount: number
}
/** Returns the lines of a document that are packages. Refuses lines with a part of a package, or with too many. */
const getPackageLines = ({ product_list }: Document): PackageLine[] =>
  product_list
    .filter(({ product_type }) => product_type === productTypes.package)
    .map((line) => {
      const packageCount = quantityInBaseUnit(line)
      if (!Number.isInteger(packageCount)) refuse(`[${line.product_name}]的数量必须是整数`)
      if (packageCount > maxPackagesPerLine)
        refuse(`[${line.product_name}]一次最多${maxPackagesPerLine}${line.unit}`)
      return { line, packageCount }
    })

/**
 * Gives a member the packages that an order has sold, or removes those that he returns. Call it when the document is closed.
 * Refuses to take used packages back at their full price.
 */
export function updatePackages(book: Book, document: Document): void {
  const packageLines = getPackageLines(document)
  if (packageLines.length) requireMember(book.withHiddenRecords, document.payee_id)
  if (isReturn(document)) returnPackages(book, document, packageLines)
  else matchPackagesToLines(book, document, packageLines)
}

/** Removes the remaining uses of packages that a member returns. The company keeps the cost of what he has used. */
function returnPackages(book: Book, returnDocument: Document, packageLines: PackageLine[]): void {
  const returned: MemberPackage[] = []
  const costShares = new Map<number, number>()
  for (const { line, packageCount } of packageLines) {
    const packages = findReturnablePackages(book, returnDocument, line, packageCount, returned)
    returned.push(...packages)
    costShares.set(line.id, remainingCostShare(book, packages))
  }
  if (returned.length) {
    const product_list = returnDocument.product_list.map((line) => ({
      ...line,
      cost_share: costShares.get(line.id) ?? 1,
    }))
    book.patch(sales, returnDocument.id, { product_list })
  }
  const { date } = returnDocument
  const packageReturns = returned.map(({ id: package_id }) => {
    const remainingUses = balancesBy(book, 'packageUses', 'party', { item: package_id })
    const product_list = [...remainingUses].map(([line_id, { quantity }]) => ({ line_id, quantity }))
    return { date, package_id, product_list }
  })
  book.replaceOwned(returnDocument, packageReturn, packageReturns)
}

/** Returns the share of the packages' cost that is left with their remaining uses: 1 if they are unused. */
function remainingCostShare(book: Book, packages: MemberPackage[]): number {
  let [total, remaining] = [0, 0]
  for (const { id, date: day, product_list } of packages) {
    const remainingUses = balancesBy(book, 'packageUses', 'party', { item: id })
    for (const { id: lineId, product_id, unit, quantity } of product_list) {
      const usedProduct = book.withHiddenRecords.get(product, product_id, { includeDeleted: true })
      const cost = findCost(book, product_id, { day }) * (findProductUnit(usedProduct, unit)?.ratio ?? 1)
      total += cost * quantity
      remaining += cost * (remainingUses.get(lineId)?.quantity ?? 0)
    }
  }
  return total ? remaining / total : 1
}

/**
 * Makes the packages of an order match its lines, with a record for each package. Those that the order has sold before it was
 * reopened stay as they are, with their remaining uses and their last day.
 */
function matchPackagesToLines(book: Book, order: Document, packageLines: PackageLine[]): void {
  // Used packages come first, so that unused ones are removed if the order contains fewer now.
  const formerPackages = book
    .getOwned(order, memberPackage)
    .toSorted((a, b) => Number(isUnused(a)) - Number(isUnused(b)))
  const takeFormerPackage = ({ id, product_id }: DocumentLine): MemberPackage | undefined => {
    const sameProduct = formerPackages.filter((former) => former.product_id === product_id)
    // A line may have been deleted and entered again.
    const taken = sameProduct.find(({ line_id }) => line_id === id) ?? sameProduct[0]
    if (taken) formerPackages.splice(formerPackages.indexOf(taken), 1)
    return taken
  }
  const packages = packageLines.flatMap(({ line, packageCount }) =>
    Array.from({ length: packageCount }, () => ({
      ...(takeFormerPackage(line) ?? newPackage(book, line.product_id)),
      payee_id: order.payee_id,
      sale_price: line.sale_price,
      line_id: line.id,
    })),
  )
  book.replaceOwned(order, memberPackage, packages)
}

/** Returns a package that is sold today, with the current content of its product. */
function newPackage(book: Book, product_id: number) {
  const packageProduct = getProduct(book, product_id)
  const { product_name, valid_days, assemble_list: contents } = packageProduct
  const today = book.actor.now.slice(0, 10)
  const expiryTime = Date.parse(today) + valid_days * 86_400_000
  const expires = valid_days && expiryTime < Date.parse(noExpiry)
  const last_day = expires ? new Date(expiryTime).toISOString().slice(0, 10) : noExpiry
  const product_list = contents.map(({ product_id, product_name, spec, unit, quantity }) => ({
    id: 0,
    product_id,
    product_name,
    spec,
    unit,
    quantity,
  }))
  return { product_id, product_name, date: today, last_day, product_list }
}

/** Total number of uses that the package had when it was sold. */
const initialUses = ({ product_list }: MemberPackage) =>
  round(
    product_list.reduce((sum, { quantity }) => sum + quantity, 0),
    6,
  )
const isUnused = (sold: MemberPackage) => sold.remain_quantity === initialUses(sold)

/** Returns what the remaining uses of a package are worth on a day, in yuan. */
function remainingValue(owned: MemberPackage, day: string): number {
  return day > owned.last_day ? 0 : round((owned.sale_price * owned.remain_quantity) / initialUses(owned))
}

/**
 * Finds `packageCount` packages that a return line can give back, except those in `alreadyReturned`. Refuses if there are fewer.
 * - A used package can only be given back for less than it has cost, or for nothing.
 * - Packages whose remaining uses are worth at least the refund come first, beginning with the least valuable one.
 * - Of equally valuable packages, those with the most uses come first.
 */
function findReturnablePackages(
  book: Book,
  { payee_id, date: day }: Document,
  { refund_product_id: orderLineId, product_id, product_name, sale_price: refundedPrice }: DocumentLine,
  packageCount: number,
  alreadyReturned: MemberPackage[],
): MemberPackage[] {
  const isWorthRefund = (owned: MemberPackage) => remainingValue(owned, day) >= refundedPrice
  const difference = (owned: MemberPackage) => Math.abs(remainingValue(owned, day) - refundedPrice)
  const returnablePackages = book.withHiddenRecords
    .all(memberPackage, { where: { payee_id, product_id, line_id: orderLineId || undefined } })
    .filter(
      (owned) =>
        isUnused(owned) || (owned.remain_quantity && (refundedPrice < owned.sale_price || !refundedPrice)),
    )
    .filter((owned) => !alreadyReturned.some(({ id }) => id === owned.id))
    .toSorted(
      (a, b) =>
        Number(isWorthRefund(b)) - Number(isWorthRefund(a)) ||
        difference(a) - difference(b) ||
        b.remain_quantity - a.remain_quantity,
    )
  if (returnablePackages.length < packageCount) refuse(`[${product_name}]已被使用,只能按剩余次数降价退货`)
  return returnablePackages.slice(0, packageCount)
}
