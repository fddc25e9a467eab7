import { roundToCents, roundTo4Digits } from './numbers'

/** Handling charge of a payment account for money received. Services send the numbers as numbers or as strings. */
export interface ChargeRule {
  charge_name: string
  /** In percent. */
  charge_rate: number | string
  /** 1 if the three amounts below apply; otherwise they are ignored. */
  is_advance: number | string
  /** Added to every charge. */
  cumulative_amount: number | string
  /** Highest and lowest charge. 0 means no limit. */
  max_amount: number | string
  min_amount: number | string
}

/** Returns the handling charge for money that an account receives, in yuan. The charge is 0 without a `rule`. */
export function calculateCharge(amount: unknown, rule?: ChargeRule | '' | null) {
  const money = Number(amount)
  if (!rule || !(money > 0)) return 0
  const { is_advance, cumulative_amount: fixedCharge, max_amount, min_amount } = rule
  let charge = money * (Number(rule.charge_rate) / 100)
  if (is_advance === 1) {
    const [max, min] = [Number(max_amount), Number(min_amount)]
    charge += Number(fixedCharge)
    if (max > 0) charge = Math.min(charge, max)
    if (min > 0) charge = Math.max(charge, min)
  }
  return roundToCents(charge)
}

const factor = (rule: ChargeRule) => roundTo4Digits(Number(rule.charge_rate) / 100)

/** Returns a charge rule as one line of text: the formula and, if there are any, the highest and lowest charge. */
export function describeChargeRule(rule: ChargeRule) {
  const parts = [`手续费 = 收款金额 x ${factor(rule)}`]
  if (rule.is_advance === 1) {
    if (Number(rule.cumulative_amount)) parts.push(` + ${roundTo4Digits(rule.cumulative_amount)}`)
    if (Number(rule.max_amount) > 0) parts.push(`, 单笔最高金额: ${roundTo4Digits(rule.max_amount)}`)
    if (Number(rule.min_amount) > 0) parts.push(`, 单笔最低金额: ${roundTo4Digits(rule.min_amount)}`)
  }
  return parts.join('')
}

/** Returns a charge rule as an equation, such as "手续费 = 收款金额 x 0.006 + 1". Leaves out the highest and lowest charge. */
export function chargeFormula(rule: ChargeRule) {
  const added = rule.is_advance === 1 && Number(rule.cumulative_amount)
  return `手续费  =  收款金额  x  ${factor(rule)}${added ? ` + ${rule.cumulative_amount}` : ''}`
}
