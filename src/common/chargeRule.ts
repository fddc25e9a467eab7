import { numFilter, numFilterFour } from './numbers'

/** How an account charges for money received. Figures arrive as numbers or as texts. */
export interface ChargeRule {
  charge_name: string
  /** In percent. */
  charge_rate: number | string
  /** 1: the three amounts count; else they are kept and ignored. */
  is_advance: number | string
  /** Added to every charge. */
  cumulative_amount: number | string
  /** The highest and the lowest charge, each only when above 0. */
  max_amount: number | string
  min_amount: number | string
}

/** The charge of an amount under a rule. The floor comes after the cap and wins over it. */
export function chargeOf(amount: unknown, rule?: ChargeRule | '' | null) {
  const money = Number(amount)
  if (!rule || !(money > 0)) return 0
  let charge = money * (Number(rule.charge_rate) / 100)
  if (rule.is_advance === 1) {
    const [cap, floor] = [Number(rule.max_amount), Number(rule.min_amount)]
    charge += Number(rule.cumulative_amount)
    if (cap > 0) charge = Math.min(charge, cap)
    if (floor > 0) charge = Math.max(charge, floor)
  }
  return numFilter(charge)
}

const factor = (rule: ChargeRule) => numFilterFour(Number(rule.charge_rate) / 100)

/** The rule as one line, for entry forms. */
export function chargeLine(rule: ChargeRule) {
  const parts = [`手续费 = 收款金额 x ${factor(rule)}`]
  if (rule.is_advance === 1) {
    if (Number(rule.cumulative_amount)) parts.push(` + ${numFilterFour(rule.cumulative_amount)}`)
    if (Number(rule.max_amount) > 0) parts.push(`, 单笔最高金额: ${numFilterFour(rule.max_amount)}`)
    if (Number(rule.min_amount) > 0) parts.push(`, 单笔最低金额: ${numFilterFour(rule.min_amount)}`)
  }
  return parts.join('')
}

/** The rule's formula alone, for the page that shows cap and floor on lines of their own. */
export function chargeFormula(rule: ChargeRule) {
  const added = rule.is_advance === 1 && Number(rule.cumulative_amount)
  return `手续费  =  收款金额  x  ${factor(rule)}${added ? ` + ${rule.cumulative_amount}` : ''}`
}
