import { nextTick, reactive, ref, toRef } from 'vue'
import { expect, test } from 'vitest'
import { useNumberInput } from '../rows/useNumberInput'
import { usePaymentMethods } from './usePaymentMethods'

/** Creates the payment methods for a sum, with an available advance and points. */
function open(sum: number, held: { advance?: number | string; points?: number; worth?: number } = {}) {
  const { points = 0, worth = 0 } = held
  const advance = ref<number | string>(held.advance ?? 0)
  const typed = reactive<Record<'amount' | 'debt' | 'advance' | 'points', number | string>>({
    amount: '',
    debt: '',
    advance: '',
    points: '',
  })
  const methods = usePaymentMethods(
    () => sum,
    {
      amount: {},
      debt: {},
      advance: { available: () => advance.value },
      points: { available: () => points, yuanPerUnit: () => worth },
    },
    typed,
  )
  const type = (name: keyof typeof typed, text: string) => {
    const box = useNumberInput(toRef(typed, name), () => ({ max: methods.maxAmount(name) }))
    box.setText(text)
    return box.text
  }
  return { methods, type, advance, typed }
}

test('an amount is limited to the rest of the sum and to what is available', async () => {
  const { methods, type, advance, typed } = open(1000, { advance: '200.00' })
  expect(type('debt', '700')).toBe('700')
  expect(type('advance', '250')).toBe('200')
  expect(type('amount', '500')).toBe('100')
  expect(methods.remaining).toBe(0)
  expect(type('points', '5')).toBe('0')
  // Unfinished numbers stay as typed.
  expect(type('amount', '12.')).toBe('12.')
  expect(methods.remaining).toBe(88)
  advance.value = 0
  await nextTick()
  expect(typed.advance).toBe(0)
  methods.payMaximum('amount')
  expect([typed.amount, methods.remaining]).toEqual([300, 0])
})

test('cents add up exactly, and points count by their value', () => {
  const cents = open(0.3)
  cents.type('amount', '0.1')
  expect(cents.type('debt', '1')).toBe('0.2')
  expect(cents.methods.remaining).toBe(0)

  const order = open(50, { points: 500, worth: 0.1 })
  order.type('amount', '20')
  expect(order.type('points', '500')).toBe('300')
  expect([order.methods.paidAmount('points'), order.methods.remaining]).toEqual([30, 0])
  // 1.43 points at 7 yuan are 10.01 yuan.
  const dear = open(10, { points: 5, worth: 7 })
  expect(dear.type('points', '5')).toBe('1.43')
  expect([dear.methods.paidAmount('points'), dear.methods.remaining]).toEqual([10, 0])
})
