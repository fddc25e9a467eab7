import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { callService } from '@/common/serviceClient'
import { normalizeNumber } from '../rows/numberText'
import { type ChargeOptions, useHandlingCharge } from './useHandlingCharge'

const shown: (() => void)[] = []
const inbox = reactive<Record<string, unknown>>({})
vi.mock('@/common/serviceClient', () => ({ callService: vi.fn(), silent: {} }))
vi.mock('@/shell/pages', () => ({
  useResultFields: (fields: object) => Object.assign(inbox, fields),
  onShow: (step: () => void) => shown.push(step),
  useTimeout: () => (ms: number, step: () => void) => void setTimeout(step, ms),
}))

const rule = {
  charge_name: '刷卡',
  charge_rate: 0.6,
  is_advance: 0,
  cumulative_amount: 1,
  max_amount: 5,
  min_amount: 2,
}
const rules = [
  { ...rule, id: 11 },
  { ...rule, id: 12, is_advance: 1, cumulative_amount: 0, max_amount: 0, min_amount: 50 },
]
const defaults: Record<string, object> = {
  1: { charge_id: 11, charge_info: rule },
  2: { charge_id: 0, charge_info: '' },
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(callService).mockImplementation(async (_, action, fields) => {
    if (action === 'GetPayTypeChargeList') return { PayTypeChargeList: rules } as never
    if (action === 'GetPayTypeChargeInfo') return { PayTypeChargeInfo: rules[0] } as never
    return defaults[String(fields!.paytype_id)] as never
  })
})
afterEach(() => void vi.useRealTimers())

async function open(options: Partial<ChargeOptions> = {}) {
  const form = reactive({ money: '' as string | number, paytype_id: 1 })
  const charge = useHandlingCharge({ amount: () => form.money, account: () => form.paytype_id, ...options })
  await nextTick()
  const enter = async (money: string) => {
    form.money = money
    await nextTick()
  }
  const typeCharge = (text: string) => charge.setCharge(normalizeNumber(text, { max: charge.maxCharge }))
  return { form, charge, enter, typeCharge }
}

test("user input isn't overwritten by a late reply with the default rule", async () => {
  const { charge, enter, typeCharge } = await open()
  await enter('1000')
  const late = charge.applyAccountRule(2)
  charge.setSwitch(1)
  typeCharge('3')
  await late
  expect(charge.requestFields()).toEqual({ charge_id: undefined, charge_amount: '3' })
})

test('an account applies its rule, and the charge is recalculated with the amount', async () => {
  const { form, charge, enter } = await open()
  inbox.click_pay_type = 1
  shown.at(-1)!()
  await nextTick()
  await nextTick()
  expect(charge).toMatchObject({
    handling_charge_switch: 1,
    charge_id: 11,
    charge_desc: '手续费 = 收款金额 x 0.006',
  })

  await enter('1000')
  vi.advanceTimersByTime(100)
  expect(charge.charge_money).toBe(6)
  // Saved before the charge was recalculated.
  await enter('500')
  expect(charge.requestFields()).toEqual({ charge_id: 11, charge_amount: 3 })

  form.paytype_id = 2
  await charge.applyAccountRule(2)
  expect(charge).toMatchObject({ handling_charge_switch: 0, charge_id: 11, charge_money: 3 })
  expect(charge.requestFields()).toEqual({})

  // Switched on again, it uses the current amount.
  await enter('2000')
  vi.advanceTimersByTime(100)
  expect(charge.charge_money).toBe(3)
  charge.handling_charge_switch = 1
  await nextTick()
  expect(charge.requestFields()).toEqual({ charge_id: 11, charge_amount: 12 })
})

test('a charge without rule stays when the amount changes', async () => {
  const { charge, enter, typeCharge } = await open()
  await enter('100')
  charge.handling_charge_switch = 1
  typeCharge('5')
  await enter('200')
  vi.advanceTimersByTime(100)
  expect(charge.requestFields()).toEqual({ charge_id: undefined, charge_amount: '5' })
})

test('the last selected account determines the rule, even if other replies arrive later', async () => {
  const { charge } = await open()
  let reply = (_: unknown) => {}
  vi.mocked(callService).mockReturnValueOnce(new Promise((done) => (reply = done as never)))
  const first = charge.applyAccountRule(1)
  await charge.applyAccountRule(2)
  reply(defaults[1])
  await first
  expect(charge.handling_charge_switch).toBe(0)
})

test.each<
  [
    case_: string,
    options: Partial<ChargeOptions>,
    money: string,
    typed: string,
    expected: unknown,
    error: unknown,
  ]
>([
  ['receiving', {}, '30', '50', '30', false],
  ['receiving nothing yet', {}, '', '50', '0', false],
  ['an investment', { limitsCharge: false }, '30', '50', '50', '输入金额不能小于手续费'],
  ['paying', { usesRules: false }, '30', '50', '50', false],
])('a charge typed by hand: %s', async (_, options, money, typed, expected, error) => {
  const { charge, enter, typeCharge } = await open(options)
  await enter(money)
  charge.handling_charge_switch = 1
  typeCharge(typed)
  expect(charge.charge_money).toBe(expected)
  expect(charge.findError()).toBe(error)
})

test('a minimum charge above the amount stops the save; forms for outgoing payments keep the entered charge', async () => {
  const { charge, enter } = await open()
  await enter('10')
  charge.handling_charge_switch = 1
  charge.chooseRule(rules[1]!)
  expect(charge.findError()).toBe('输入金额不能小于手续费')

  const paying = await open({ usesRules: false })
  paying.charge.handling_charge_switch = 1
  paying.typeCharge('5')
  await paying.enter('800')
  expect(paying.charge.requestFields()).toEqual({ charge_id: undefined, charge_amount: '5' })
})

test('a loaded record keeps its charge until the amount changes', async () => {
  const { form, charge, enter } = await open()
  const loaded = charge.showRecordCharge({ charge_amount: '8.80', charge_id: 11 })
  form.money = '1000.00'
  await loaded
  vi.advanceTimersByTime(100)
  expect(charge.charge_desc).toBe('手续费 = 收款金额 x 0.006')
  expect(charge.requestFields()).toEqual({ charge_id: 11, charge_amount: '8.80' })
  await enter('2000')
  expect(charge.requestFields()).toEqual({ charge_id: 11, charge_amount: 12 })
})

test('sends no charge if none is offered', async () => {
  const { charge, enter } = await open({ isOffered: () => false, sendsZero: true })
  await charge.applyAccountRule(1)
  await enter('100')
  expect(charge.requestFields()).toEqual({ charge_id: 0, charge_amount: 0 })
})
