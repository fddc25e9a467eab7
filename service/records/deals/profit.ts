import type { Context } from '../../actions'
import {
  type Book,
  type Kind,
  type Right,
  type BaseRecord,
  moneyRight,
  isReservedForCreator,
  round,
  formatAmount,
} from '../../core'
import type { ModuleKey } from '../../../src/shared/rights'
import { onOffSettings } from '../../../src/shared/settings'
import { priceVisibility } from '../goods/productReply'
import { listManualCommissions } from './commissions'
import { calculateLineCost } from './documents'
import { type ProfitLinkType, type HasProfitLinks, profitLinkKinds, sumProfitLinks } from './profitLinks'
import type { LineCommissions } from './commissions'

// Profit of documents and contracts.

/**
 * Returns whether the user can see the profit of records in a module. That takes the right to view amounts and the right to
 * see purchase prices.
 */
export const canSeeProfit = (context: Context, module: ModuleKey) =>
  context.hasRight(moneyRight(module, 'viewfinanceinfo')) && priceVisibility(context).purchase

/**
 * Returns the cost of one unit of a line for the pages that edit costs or commissions. They send all lines back. Only a
 * `purchase_price` that differs from `shown_price` was entered by the user. Others may be outdated by then.
 */
export const toCostFields = (cost: number) => ({ purchase_price: cost, shown_price: cost })

/**
 * Returns `{ commission_edit }` for the `action_list` of a reply. The value is '1' if the user can edit the profit of a
 * document or contract, else '0'. `module` is the module whose edit right the user needs.
 */
export const allowedProfitActions = (
  { hasRight, book }: Context,
  module: ModuleKey,
  kind: Kind,
  record: BaseRecord,
) => ({
  commission_edit:
    hasRight(`${module}.edit` as Right) && !isReservedForCreator(book, kind, record) ? '1' : '0',
})

interface Line extends LineCommissions {
  quantity: number
  amount: number
  cost: number
}
export interface Deal extends HasProfitLinks {
  id: number
  total_amount: number
  tax_amount: number
  carriage?: number
  profit_include_tax: number
  product_list: Line[]
}

interface ProfitOptions {
  isSale: boolean
  isReturn?: boolean
  includesTax: boolean
  /** Total of the lines without tax, in yuan. Omitted for a contract. */
  amountBeforeTax?: number
}

/**
 * Returns the profit of a document or contract, with its income and expenses. Amounts are formatted texts in yuan.
 * - `isSale`: false for a purchase, which has no sales income and no tax.
 * - `isReturn`: true for a return. Its goods count as negative amounts.
 * - `includesTax`: whether the tax of a sale counts as income.
 * - `amountBeforeTax`: the total of the lines without tax, to calculate the tax of a sales document. Omit it for a contract:
 *   the tax is then calculated from `deal.tax_amount`.
 */
export function calculateProfitSheet(
  book: Book,
  deal: Deal,
  { isSale, isReturn = false, includesTax, amountBeforeTax }: ProfitOptions,
) {
  const { product_list, total_amount, carriage = 0 } = deal
  const sign = isReturn ? -1 : 1
  const sumLines = (amountOf: (line: Line) => number) =>
    round(sign * product_list.reduce((sum, line) => sum + amountOf(line), 0))
  const goodsAmount = product_list.reduce((sum, { amount }) => sum + amount, 0)
  // A discount on the document, or a total that was entered by hand, reduces the tax in proportion. Only what is deducted
  // beyond the goods reduces the carriage.
  const paidForGoods = Math.max(0, total_amount - carriage)
  const totalTax = round(
    amountBeforeTax === undefined
      ? goodsAmount && (deal.tax_amount * paidForGoods) / goodsAmount
      : Math.max(0, paidForGoods - amountBeforeTax),
  )
  const tax = isSale ? sign * totalTax : 0
  const salesWithoutTax = isSale ? round(sign * total_amount - tax) : 0
  const linkedAmounts = Object.fromEntries(
    Object.entries(profitLinkKinds).map(([type, { figure }]) => [
      figure,
      sumProfitLinks(book, deal, Number(type) as ProfitLinkType),
    ]),
  ) as Record<(typeof profitLinkKinds)[ProfitLinkType]['figure'], number>
  const goodsCost = sumLines(calculateLineCost)
  const installationFees = sumLines((line) => line.technical_installation_fee)
  const manualCommissions = listManualCommissions(book, deal).reduce((sum, { amount }) => sum + amount, 0)
  // The sheet shows everything that employees get as one amount.
  const allCommissions =
    sumLines((line) => line.sales_commission_amount) + installationFees + manualCommissions
  const totalIncome = round(
    salesWithoutTax + linkedAmounts.other_income + linkedAmounts.other_receivable + (includesTax ? tax : 0),
  )
  const totalExpenses = round(
    goodsCost +
      linkedAmounts.other_expenditure +
      allCommissions +
      linkedAmounts.other_payable +
      linkedAmounts.material_amount,
  )
  return {
    profit: formatAmount(totalIncome - totalExpenses),
    total_income: formatAmount(totalIncome),
    sale_price: formatAmount(salesWithoutTax),
    other_income: formatAmount(linkedAmounts.other_income),
    other_receivable: formatAmount(linkedAmounts.other_receivable),
    tax: formatAmount(tax),
    total_expenditure: formatAmount(totalExpenses),
    purchase_price: formatAmount(goodsCost),
    other_expenditure: formatAmount(linkedAmounts.other_expenditure),
    sales_commission_amount: formatAmount(allCommissions),
    other_payable: formatAmount(linkedAmounts.other_payable),
    material_amount: formatAmount(linkedAmounts.material_amount),
    technical_installation_fee: formatAmount(installationFees),
    profit_include_tax: includesTax ? onOffSettings.on : onOffSettings.off,
  }
}
