import { computed, reactive, watch } from 'vue'
import { type ChargeRule, describeChargeRule, calculateCharge } from '@/common/chargeRule'
import { callService, silent } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import type { NumericValue } from '../moneyForm/moneyForm'
import { useResultFields, onShow, useTimeout } from '@/shell/pages'

/** Charge rule with its id. */
export type StoredChargeRule = ChargeRule & { id: NumericValue }

/**
 * Fetches the book's rules for handling charges, at most 100. If the request fails, shows a message and returns undefined.
 */
export async function fetchChargeRules(): Promise<StoredChargeRule[] | undefined> {
  const reply = await callService(FinanceServiceUrl, 'GetPayTypeChargeList', { pageSize: 100, pageIndex: 1 })
  return reply?.PayTypeChargeList
}

export interface ChargeOptions {
  /** Amount that the charge is calculated for, as entered. */
  amount: () => NumericValue
  /** Account of the form. If given, an account that the user picks applies its default rule. */
  account?: () => NumericValue
  /** False for outgoing payments: the charge is entered by hand, without rule and limit. */
  usesRules?: boolean
  /** False: the charge may exceed the amount until the form is saved. */
  limitsCharge?: boolean
  /** While this returns false, the charge is hidden and off. */
  isOffered?: () => boolean
  /** While the charge is off, `requestFields()` contains a charge of 0 instead of nothing. */
  sendsZero?: boolean
}

/**
 * State of a form's handling charge, shown by `<HandlingCharge :charge />`. The charge is recalculated when the amount or
 * the rule changes. Call `applyAccountRule` when the form sets its account, and `showRecordCharge` when it has loaded a
 * record. Add `findError` to the checks of the save and `...requestFields()` to its fields.
 */
export function useHandlingCharge(options: ChargeOptions) {
  const { amount, usesRules = true, limitsCharge = usesRules, isOffered = () => true } = options
  const setTimer = useTimeout()
  /**
   * Number of the latest request for an account's default rule. User input increases it, so that a late reply doesn't
   * overwrite the input.
   */
  let lastRequest = 0
  const asUserInput =
    <Args extends unknown[]>(step: (...all: Args) => void) =>
    (...all: Args) => {
      lastRequest++
      step(...all)
    }
  const charge = reactive({
    handling_charge_switch: 0,
    charge_money: '' as NumericValue,
    /** Highest charge that can be entered. */
    maxCharge: computed((): number => (limitsCharge ? Math.max(0, Number(amount()) || 0) : Infinity)),
    /** Id of the current rule, 0 for none. */
    charge_id: 0 as NumericValue,
    charge_info: undefined as ChargeRule | undefined,
    /** Rules that the user can choose from. */
    chargeList: [] as StoredChargeRule[],
    /** Description of the current rule. */
    charge_desc: computed((): string =>
      Number(charge.charge_id) > 0 && charge.charge_info ? describeChargeRule(charge.charge_info) : '',
    ),
    isOffered: computed(isOffered),
    applyAccountRule,
    showRecordCharge,
    setSwitch: asUserInput((state: NumericValue) => (charge.handling_charge_switch = Number(state))),
    chooseRule: asUserInput(chooseRule),
    forgetRule,
    setCharge: asUserInput(setCharge),
    runPendingUpdate,
    findError,
    requestFields,
  })
  const isOn = () => charge.isOffered && charge.handling_charge_switch === 1

  // Pending recalculation. It runs 100 ms after the last change, or earlier if the form is saved.
  let pendingUpdate: (() => void) | undefined
  function runPendingUpdate() {
    const update = pendingUpdate
    pendingUpdate = undefined
    update?.()
  }
  const scheduleUpdate = (update: () => void) => {
    pendingUpdate = update
    setTimer(100, runPendingUpdate)
  }
  /** Whether the amount has changed while the charge was off. */
  let isOutdated = false
  const recalculate = () =>
    scheduleUpdate(() => {
      isOutdated = !isOn()
      if (isOn()) charge.charge_money = calculateCharge(amount(), charge.charge_info)
    })
  // Without a rule, the entered charge stays.
  watch(
    () => Number(amount()),
    () => charge.charge_info && recalculate(),
  )
  watch(isOn, () => isOutdated && recalculate())
  watch(
    () => charge.isOffered,
    (offered) => offered || (charge.handling_charge_switch = 0),
  )

  function setRule(id: NumericValue, rule: ChargeRule) {
    charge.charge_id = id
    charge.charge_info = rule
  }
  function chooseRule(rule: StoredChargeRule) {
    setRule(rule.id, rule)
    recalculate()
  }

  /** Applies the default rule of an account. Switches the charge off if the account has none. */
  async function applyAccountRule(paytype_id: NumericValue) {
    const request = ++lastRequest
    const reply = await callService(FinanceServiceUrl, 'GetPayTypeChargeId', { paytype_id })
    if (!reply || request !== lastRequest) return
    const { charge_id: id, charge_info: rule } = reply
    const hasRule = Number(id) > 0
    charge.handling_charge_switch = hasRule && charge.isOffered ? 1 : 0
    if (hasRule && rule) chooseRule({ ...rule, id })
  }

  /** Shows the charge of a loaded record. Call it when the record fills the form. */
  async function showRecordCharge({
    charge_amount,
    charge_id = 0,
  }: {
    charge_amount?: NumericValue
    charge_id?: NumericValue
  }) {
    if (!(Number(charge_amount) > 0)) return
    charge.charge_money = charge_amount!
    charge.handling_charge_switch = 1
    charge.charge_id = charge_id
    const hasRule = usesRules && Number(charge_id) > 0
    if (!hasRule) return
    const reply = await callService(FinanceServiceUrl, 'GetPayTypeChargeInfo', { charge_id }, silent)
    const isStillSelected = charge.charge_id === charge_id
    if (reply && isStillSelected) setRule(charge_id, reply.PayTypeChargeInfo)
  }

  /** After "save and new": the rule is no longer shown or sent, but still calculates the next charge. */
  function forgetRule() {
    charge.charge_id = 0
  }

  /** Sets a charge that the user has entered. It stays until the rule or the amount changes. */
  function setCharge(text: NumericValue) {
    charge.charge_money = text
    pendingUpdate = undefined
  }

  /** Returns an error message if the charge is above the amount, else false. */
  function findError() {
    runPendingUpdate()
    const chargeMoney = Number(charge.charge_money)
    const isAboveAmount = chargeMoney > 0 && chargeMoney > Number(amount())
    return usesRules && isOn() && isAboveAmount && '输入金额不能小于手续费'
  }

  /** Returns the request fields of the charge. */
  function requestFields(): { charge_id?: NumericValue; charge_amount?: NumericValue } {
    runPendingUpdate()
    if (!isOn()) return options.sendsZero ? { charge_id: 0, charge_amount: 0 } : {}
    return {
      charge_id: usesRules && Number(charge.charge_id) > 0 ? charge.charge_id : undefined,
      charge_amount: Number(charge.charge_money) > 0 ? charge.charge_money : undefined,
    }
  }

  if (usesRules) void fetchChargeRules().then((list) => (charge.chargeList = list ?? []))
  if (options.account) {
    // The picker of accounts sets this field to 1.
    const picked = useResultFields({ click_pay_type: 0 })
    onShow(() => {
      if (picked.click_pay_type !== 1) return
      picked.click_pay_type = 0
      void applyAccountRule(options.account!())
    })
  }
  return charge
}
export type HandlingCharge = ReturnType<typeof useHandlingCharge>
