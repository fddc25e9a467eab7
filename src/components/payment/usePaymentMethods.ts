import { computed, reactive, watch } from 'vue'
import { roundToCents } from '@/common/numbers'
import type { NumericValue } from '../moneyForm/moneyForm'

/** A way to pay part of a sum, such as cash, an advance or points. */
export interface PaymentMethod {
  /** Returns how much the counterparty has of it. Absent: no limit. */
  available?: () => unknown
  /** Value of one unit in yuan, for points. Absent: the amount is money. */
  yuanPerUnit?: () => unknown
}

const toNumber = (value: unknown) => Number(value) || 0

export interface PaymentMethods<Name extends string> {
  amounts: Record<Name, NumericValue>
  /** Returns the highest amount that can be entered for a method now, in yuan or points. */
  maxAmount: (name: Name) => number
  /** Returns what a method pays of the sum, in yuan. */
  paidAmount: (name: Name) => number
  /** Part of the sum that no method pays yet, in yuan. */
  remaining: number
  /** Sets a method's amount to the maximum. */
  payMaximum: (name: Name) => void
}

/**
 * Calculates how several payment methods, such as cash, an advance and points, pay a sum.
 *
 *     const points = { available: () => member.points, yuanPerUnit: () => 0.01 }
 *     const payment = usePaymentMethods(() => order.total, { cash: {}, points }, amounts)
 *     payment.maxAmount('points')    // the highest amount that the user can enter, in points
 *     payment.payMaximum('points')   // enters the highest amount
 *     payment.paidAmount('points')   // what the points pay of the sum, in yuan
 *     payment.remaining              // what is left to pay, in yuan
 *
 * - `sum()` returns the sum to pay, in yuan.
 * - `amounts`: a reactive object with the entered amount for each method, in yuan or points. An amount is lowered if the
 *   counterparty's balance falls below it.
 */
export function usePaymentMethods<Name extends string>(
  sum: () => unknown,
  methods: Record<Name, PaymentMethod>,
  amounts: Record<Name, NumericValue>,
): PaymentMethods<Name> {
  const names = Object.keys(methods) as Name[]
  const yuanPerUnit = (name: Name) => (methods[name].yuanPerUnit ? toNumber(methods[name].yuanPerUnit()) : 1)
  const valueInYuan = (name: Name) => roundToCents(Math.max(0, toNumber(amounts[name])) * yuanPerUnit(name))
  /** Part of the sum that the other methods leave, in yuan. */
  const unpaidByOthers = (name: Name) =>
    names.reduce(
      (remaining, other) =>
        other === name ? remaining : Math.max(0, roundToCents(remaining - valueInYuan(other))),
      toNumber(sum()),
    )

  function maxAmount(name: Name): number {
    const neededAmount = yuanPerUnit(name) > 0 ? roundToCents(unpaidByOthers(name) / yuanPerUnit(name)) : 0
    const { available } = methods[name]
    if (!available) return neededAmount
    return Math.max(0, Math.min(neededAmount, roundToCents(toNumber(available()))))
  }
  /** Points are rounded to hundredths. So their value may exceed the open sum a little, and is limited to it. */
  const paidAmount = (name: Name) => Math.min(valueInYuan(name), unpaidByOthers(name))

  const payment = reactive({
    amounts,
    maxAmount,
    paidAmount,
    remaining: computed((): number =>
      roundToCents(names.reduce((remaining, name) => remaining - paidAmount(name), toNumber(sum()))),
    ),
    payMaximum: (name: Name) => {
      amounts[name] = maxAmount(name)
    },
  }) as PaymentMethods<Name>
  for (const name of names)
    watch(
      () => methods[name].available?.(),
      () => {
        if (toNumber(amounts[name]) > maxAmount(name)) payment.payMaximum(name)
      },
    )
  return payment
}
