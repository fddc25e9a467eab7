import { type ChargeRule, calculateCharge } from '@/common/chargeRule'
import { numFilter, isSameValue } from '@/common/numbers'
import type { AccountItem } from './accounts'

type Code = number | string

/** The part of a bill that goes through one account. */
export interface SplitLine {
  paytype_id: Code
  paytype_name: string
  /** As typed; '' for an account that has no part in the bill. */
  bill_money: Code
  // Only money received is charged by a rule.
  charge_id?: Code
  charge_money: Code
  handling_charge_switch: Code
  charge_name?: string
  charge_info?: ChargeRule | ''
  category_id: Code
  category_name: string
  /** Under which the category's second level is listed. */
  parent_id: Code
  have_child: Code
  category_id2: Code
  category_name2: string
}

export const noSecondLevel = { category_id2: 0, category_name2: '' }
export const noCategory = { category_id: 0, category_name: '', parent_id: 0, have_child: 0, ...noSecondLevel }

/** One line for each account, as it was split before or else as it starts. */
export function splitLines(accounts: AccountItem[], earlier: SplitLine[], byRule: boolean) {
  return accounts.map(({ category_id, category_name, charge_id, charge_info }): SplitLine => {
    const charged = byRule && Number(charge_id) > 0
    const fresh: SplitLine = {
      paytype_id: category_id,
      paytype_name: category_name,
      bill_money: '',
      ...(byRule && { charge_id }),
      charge_money: '',
      handling_charge_switch: charged ? 1 : 0,
      ...(byRule && {
        charge_name: (charge_info && charge_info.charge_name) || '',
        charge_info: charge_info || '',
      }),
      ...noCategory,
    }
    const before = earlier.find(({ paytype_id }) => isSameValue(paytype_id, category_id))
    const kept = Object.entries(before ?? {}).filter(
      ([name]) => name in fresh && !name.startsWith('paytype_'),
    )
    return { ...fresh, ...Object.fromEntries(kept) }
  })
}

const isOn = (line: SplitLine) => line.handling_charge_switch === 1

/** The charge of a line's amount under its rule; a line without one is charged nothing. */
export const lineCharge = ({ bill_money, charge_id, charge_info }: SplitLine) =>
  calculateCharge(bill_money, Number(charge_id) > 0 ? charge_info : undefined)

export const totalMoney = (lines: SplitLine[]) =>
  numFilter(lines.reduce((sum, { bill_money }) => sum + (Number(bill_money) || 0), 0))
export const totalCharge = (lines: SplitLine[]) =>
  numFilter(lines.filter(isOn).reduce((sum, { charge_money }) => sum + (Number(charge_money) || 0), 0))

interface Rules {
  /** The most that may be spread; 0 for no limit. */
  max_money: number
  /** Charges go by rule and may not exceed their amount. */
  byRule: boolean
  /** Every part needs a category. */
  categories: boolean
}

/** Why the split cannot be handed back yet; '' when it can. */
export function splitTrouble(lines: SplitLine[], { max_money, byRule, categories }: Rules) {
  const total = totalMoney(lines)
  if (!(total > 0)) return '请填写账户金额'
  if (max_money && max_money < total) return `账户总额不能大于${numFilter(max_money)}`
  for (const line of lines) {
    const money = Number(line.bill_money)
    if (byRule && isOn(line) && money < Number(line.charge_money))
      return `${line.paytype_name}输入金额不能小于手续费`
    if (!categories || !(money > 0)) continue
    if (!line.category_name) return `${line.paytype_name}分类不能为空`
    if (line.have_child === 1 && !line.category_name2) return `${line.paytype_name}二级分类不能为空`
  }
  return ''
}
