import { nextTick, reactive, ref, toRef } from 'vue'
import { expect, test } from 'vitest'
import { useTyping } from '../rows/useTyping'
import { useWays } from './useWays'

/** What a contract of 1000, or an order of 50, is paid with. */
function open(sum: number, held: { advance?: number | string; points?: number; worth?: number } = {}) {
  const { points = 0, worth = 0 } = held
  const advance = ref<number | string>(held.advance ?? 0)
  const typed = reactive<Record<'amount' | 'debt' | 'advance' | 'points', number | string>>({
    amount: '',
    debt: '',
    advance: '',
    points: '',
  })
  const ways = useWays(
    () => sum,
    {
      amount: {},
      debt: {},
      advance: { holds: () => advance.value },
      points: { holds: () => points, worth: () => worth },
    },
    typed,
  )
  const type = (name: keyof typeof typed, text: string) => {
    const box = useTyping(toRef(typed, name), () => ({ max: ways.most(name) }))
    box.type(text)
    return box.text
  }
  return { ways, type, advance, typed }
}

test('an amount is held to what the others leave, and to what there is of it', async () => {
  const { ways, type, advance, typed } = open(1000, { advance: '200.00' })
  expect(type('debt', '700')).toBe('700')
  expect(type('advance', '250')).toBe('200')
  expect(type('amount', '500')).toBe('100')
  expect(ways.left).toBe(0)
  expect(type('points', '5')).toBe('0')
  // Typing is left alone.
  expect(type('amount', '12.')).toBe('12.')
  expect(ways.left).toBe(88)
  advance.value = 0
  await nextTick()
  expect(typed.advance).toBe(0)
  ways.take('amount')
  expect([typed.amount, ways.left]).toEqual([300, 0])
})

test('cents add up, and points pay what they are worth', () => {
  const cents = open(0.3)
  cents.type('amount', '0.1')
  expect(cents.type('debt', '1')).toBe('0.2')
  expect(cents.ways.left).toBe(0)

  const order = open(50, { points: 500, worth: 0.1 })
  order.type('amount', '20')
  expect(order.type('points', '500')).toBe('300')
  expect([order.ways.pays('points'), order.ways.left]).toEqual([30, 0])
  // 1.43 points of 7 come to 10.01.
  const dear = open(10, { points: 5, worth: 7 })
  expect(dear.type('points', '5')).toBe('1.43')
  expect([dear.ways.pays('points'), dear.ways.left]).toEqual([10, 0])
})
