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
import { priced } from '../goods/shown'
import { enteredCommissions } from './commission'
import { costIn } from './documents'
import { type LinkType, type Profitable, linkKinds, linkedSum } from './profitLinks'
import type { Commissions } from './commission'

// What an order or contract has earned.

/** It tells what goods are sold for, and what they cost: that is for who may see both. */
export const seesProfit = (context: Context, module: ModuleKey) =>
  context.hasRight(moneyRight(module, 'viewfinanceinfo')) && priced(context).purchase

/** Whether somebody who sees a profit may also change what it is made of, as a flag for its pages. */
export const changesProfit = (
  { hasRight, book }: Context,
  module: ModuleKey,
  kind: Kind,
  record: BaseRecord,
) => ({
  commission_edit:
    hasRight(`${module}.edit` as Right) && !isReservedForCreator(book, kind, record) ? '1' : '0',
})

interface Line extends Commissions {
  quantity: number
  amount: number
  cost: number
}
export interface Deal extends Profitable {
  id: number
  total_amount: number
  tax_amount: number
  carriage?: number
  profit_include_tax: number
  product_list: Line[]
}

interface Told {
  sells: boolean
  returned?: boolean
  taxed: boolean
  /** What its lines come to before tax, where the ledger of trade tells that, too. */
  net?: number
}

/**
 * The profit sheet of an order or contract. Goods that come back count the other way round; what is bought has earned
 * nothing by itself.
 */
export function dealProfit(book: Book, deal: Deal, { sells, returned = false, taxed, net }: Told) {
  const { product_list, total_amount, carriage = 0 } = deal
  const way = returned ? -1 : 1
  const add = (of: (line: Line) => number) =>
    round(way * product_list.reduce((sum, line) => sum + of(line), 0))
  const goods = product_list.reduce((sum, { amount }) => sum + amount, 0)
  // A discount on the whole, or another amount agreed on, takes its part of the tax along. Only what it takes off beyond
  // the goods is carriage.
  const paid = Math.max(0, total_amount - carriage)
  const whole_tax = round(
    net === undefined ? goods && (deal.tax_amount * paid) / goods : Math.max(0, paid - net),
  )
  const tax = sells ? way * whole_tax : 0
  const sale_price = sells ? round(way * total_amount - tax) : 0
  const links = Object.fromEntries(
    Object.entries(linkKinds).map(([type, { figure }]) => [
      figure,
      linkedSum(book, deal, Number(type) as LinkType),
    ]),
  ) as Record<(typeof linkKinds)[LinkType]['figure'], number>
  const purchase_price = add(costIn)
  const technical_installation_fee = add((line) => line.technical_installation_fee)
  const entered = enteredCommissions(book, deal).reduce((sum, { amount }) => sum + amount, 0)
  // All that staff gets is told as one.
  const sales_commission_amount = round(
    add((line) => line.sales_commission_amount) + technical_installation_fee + entered,
  )
  const total_income = round(sale_price + links.other_income + links.other_receivable + (taxed ? tax : 0))
  const total_expenditure = round(
    purchase_price +
      links.other_expenditure +
      sales_commission_amount +
      links.other_payable +
      links.material_amount,
  )
  return {
    profit: formatAmount(total_income - total_expenditure),
    total_income: formatAmount(total_income),
    sale_price: formatAmount(sale_price),
    other_income: formatAmount(links.other_income),
    other_receivable: formatAmount(links.other_receivable),
    tax: formatAmount(tax),
    total_expenditure: formatAmount(total_expenditure),
    purchase_price: formatAmount(purchase_price),
    other_expenditure: formatAmount(links.other_expenditure),
    sales_commission_amount: formatAmount(sales_commission_amount),
    other_payable: formatAmount(links.other_payable),
    material_amount: formatAmount(links.material_amount),
    technical_installation_fee: formatAmount(technical_installation_fee),
    profit_include_tax: taxed ? 1 : 2,
  }
}
