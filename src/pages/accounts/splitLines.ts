import { type ChargeRule, calculateCharge } from '@/common/chargeRule'
import { roundToCents, isSameValue } from '@/common/numbers'
import type { NumericValue } from '@/components/moneyForm/moneyForm'
import type { AccountItem } from './accounts'

/** Part of a bill that is paid through one account. */
export interface SplitLine {
  paytype_id: NumericValue
  paytype_name: string
  /** As entered; '' if the account isn't used. */
  bill_money: NumericValue
  // Only set for incoming payments, whose charge is calculated by a rule.
  charge_id?: NumericValue
  charge_money: NumericValue
  handling_charge_switch: NumericValue
  charge_name?: string
  charge_info?: ChargeRule | ''
  category_id: NumericValue
  category_name: string
  /** Parent id for the categories of the second level. */
  parent_id: NumericValue
  have_child: NumericValue
  category_id2: NumericValue
  category_name2: string
}

export const emptySecondLevel = { category_id2: 0, category_name2: '' }
export const emptySplitCategory = {
  category_id: 0,
  category_name: '',
  parent_id: 0,
  have_child: 0,
  ...emptySecondLevel,
}

/**
 * Returns one line for each account, for splitting a payment between the accounts. Keeps the values that were entered in
 * `earlierLines`. `hasChargeRules` adds the charge rule of the account to each line.
 */
export function createSplitLines(
  accounts: AccountItem[],
  earlierLines: SplitLine[],
  { hasChargeRules }: { hasChargeRules: boolean },
) {
  return accounts.map((account): SplitLine => {
    const { category_id: paytype_id, category_name: paytype_name, charge_id, charge_info } = account
    const hasRule = hasChargeRules && Number(charge_id) > 0
    const newLine: SplitLine = {
      paytype_id,
      paytype_name,
      bill_money: '',
      ...(hasChargeRules && { charge_id }),
      charge_money: '',
      handling_charge_switch: hasRule ? 1 : 0,
      ...(hasChargeRules && {
        charge_name: (charge_info && charge_info.charge_name) || '',
        charge_info: charge_info || '',
      }),
      ...emptySplitCategory,
    }
    const earlierLine = earlierLines.find((line) => isSameValue(line.paytype_id, paytype_id))
    // The account may have a new name by now.
    const earlierValues = Object.entries(earlierLine ?? {}).filter(
      ([name]) => name in newLine && !name.startsWith('paytype_'),
    )
    return { ...newLine, ...Object.fromEntries(earlierValues) }
  })
}

const hasCharge = (line: SplitLine) => line.handling_charge_switch === 1

/** Calculates the handling charge of a line by its rule, in yuan; 0 without a rule. */
export const calculateLineCharge = ({ bill_money, charge_id, charge_info }: SplitLine) =>
  calculateCharge(bill_money, Number(charge_id) > 0 ? charge_info : undefined)

/** Returns the total amount of all lines, in yuan. */
export const sumAmounts = (lines: SplitLine[]) =>
  roundToCents(lines.reduce((sum, { bill_money }) => sum + (Number(bill_money) || 0), 0))
/** Returns the total of all handling charges that are switched on, in yuan. */
export const sumCharges = (lines: SplitLine[]) =>
  roundToCents(
    lines.filter(hasCharge).reduce((sum, { charge_money }) => sum + (Number(charge_money) || 0), 0),
  )

interface SplitRules {
  /** Highest total; 0 for no limit. */
  max_money: number
  /** Refuses lines with a handling charge above their amount. */
  hasChargeRules: boolean
  /** Refuses lines with an amount but without a category. */
  hasCategories: boolean
}

/**
 * Returns an error message if a payment is split in an invalid way, otherwise ''. The total must be above 0.
 * - `max_money` is the highest total, 0 for no limit.
 * - `hasChargeRules` refuses lines with a handling charge above their amount.
 * - `hasCategories` refuses lines with an amount but without a category.
 */
export function splitError(lines: SplitLine[], { max_money, hasChargeRules, hasCategories }: SplitRules) {
  const total = sumAmounts(lines)
  if (!(total > 0)) return '请填写账户金额'
  if (max_money && max_money < total) return `账户总额不能大于${roundToCents(max_money)}`
  for (const line of lines) {
    const money = Number(line.bill_money)
    if (hasChargeRules && hasCharge(line) && money < Number(line.charge_money))
      return `${line.paytype_name}输入金额不能小于手续费`
    if (!hasCategories || !(money > 0)) continue
    if (!line.category_name) return `${line.paytype_name}分类不能为空`
    const needsSubcategory = line.have_child === 1
    if (needsSubcategory && !line.category_name2) return `${line.paytype_name}二级分类不能为空`
  }
  return ''
}
