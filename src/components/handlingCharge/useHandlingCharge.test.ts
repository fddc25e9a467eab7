import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { callService } from '@/common/serviceClient'
import { tidyNumber } from '../rows/typed'
import { type ChargeOptions, useHandlingCharge } from './useHandlingCharge'

const shown: (() => void)[] = []
const inbox = reactive<Record<string, unknown>>({})
vi.mock('@/common/serviceClient', () => ({ callService: vi.fn() }))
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
  const typeCharge = (text: string) => charge.type(tidyNumber(text, { max: charge.most }))
  return { form, charge, enter, typeCharge }
}

test('what the user does by hand stands against a default rule that comes late', async () => {
  const { charge, enter, typeCharge } = await open()
  await enter('1000')
  const late = charge.ofAccount(2)
  charge.turn(1)
  typeCharge('3')
  await late
  expect(charge.fields()).toEqual({ charge_id: undefined, charge_amount: '3' })
})

test('an account brings its rule, and the charge follows the amount', async () => {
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
  // Saved before the charge has followed.
  await enter('500')
  expect(charge.fields()).toEqual({ charge_id: 11, charge_amount: 3 })

  form.paytype_id = 2
  await charge.ofAccount(2)
  expect(charge).toMatchObject({ handling_charge_switch: 0, charge_id: 11, charge_money: 3 })
  expect(charge.fields()).toEqual({})

  // Switched on again, it charges what the amount is by now.
  await enter('2000')
  vi.advanceTimersByTime(100)
  expect(charge.charge_money).toBe(3)
  charge.handling_charge_switch = 1
  await nextTick()
  expect(charge.fields()).toEqual({ charge_id: 11, charge_amount: 12 })
})

test('a charge that no rule has set outlives a change of the amount', async () => {
  const { charge, enter, typeCharge } = await open()
  await enter('100')
  charge.handling_charge_switch = 1
  typeCharge('5')
  await enter('200')
  vi.advanceTimersByTime(100)
  expect(charge.fields()).toEqual({ charge_id: undefined, charge_amount: '5' })
})

test('the account chosen last decides, however late the others answer', async () => {
  const { charge } = await open()
  let answer = (_: unknown) => {}
  vi.mocked(callService).mockReturnValueOnce(new Promise((done) => (answer = done as never)))
  const first = charge.ofAccount(1)
  await charge.ofAccount(2)
  answer(defaults[1])
  await first
  expect(charge.handling_charge_switch).toBe(0)
})

test.each<
  [
    case_: string,
    options: Partial<ChargeOptions>,
    money: string,
    typed: string,
    kept: unknown,
    trouble: unknown,
  ]
>([
  ['receiving', {}, '30', '50', '30', false],
  ['receiving nothing yet', {}, '', '50', '0', false],
  ['an investment', { bounded: false }, '30', '50', '50', '输入金额不能小于手续费'],
  ['paying', { rules: false }, '30', '50', '50', false],
])('a charge typed by hand: %s', async (_, options, money, typed, kept, trouble) => {
  const { charge, enter, typeCharge } = await open(options)
  await enter(money)
  charge.handling_charge_switch = 1
  typeCharge(typed)
  expect(charge.charge_money).toBe(kept)
  expect(charge.check()).toBe(trouble)
})

test('a floor above the amount stops the save; paying forms keep what was typed', async () => {
  const { charge, enter } = await open()
  await enter('10')
  charge.handling_charge_switch = 1
  charge.choose(rules[1]!)
  expect(charge.check()).toBe('输入金额不能小于手续费')

  const paying = await open({ rules: false })
  paying.charge.handling_charge_switch = 1
  paying.typeCharge('5')
  await paying.enter('800')
  expect(paying.charge.fields()).toEqual({ charge_id: undefined, charge_amount: '5' })
})

test('a loaded record keeps its charge until its amount is changed', async () => {
  const { form, charge, enter } = await open()
  const loaded = charge.ofRecord({ charge_amount: '8.80', charge_id: 11 })
  form.money = '1000.00'
  await loaded
  vi.advanceTimersByTime(100)
  expect(charge.charge_desc).toBe('手续费 = 收款金额 x 0.006')
  expect(charge.fields()).toEqual({ charge_id: 11, charge_amount: '8.80' })
  await enter('2000')
  expect(charge.fields()).toEqual({ charge_id: 11, charge_amount: 12 })
})

test('where no charge is offered none is taken', async () => {
  const { charge, enter } = await open({ offered: () => false, sendsZero: true })
  await charge.ofAccount(1)
  await enter('100')
  expect(charge.fields()).toEqual({ charge_id: 0, charge_amount: 0 })
})
