import { computed, reactive, watch } from 'vue'
import { type ChargeRule, describeChargeRule, calculateCharge } from '@/common/chargeRule'
import { callService } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { useResultFields, onShow, useTimeout } from '@/shell/pages'

type Code = number | string
/** A rule as the book's list holds it. */
export type ListedRule = ChargeRule & { id: Code }

/** The rules to choose from; undefined when they were refused, which the user then knows. */
export async function listRules(): Promise<ListedRule[] | undefined> {
  const reply = await callService(FinanceServiceUrl, 'GetPayTypeChargeList', { pageSize: 100, pageIndex: 1 })
  return reply?.PayTypeChargeList
}

export interface ChargeOptions {
  /** What is charged, as its box holds it. */
  amount: () => Code
  /** The account of the form, when one chosen in the account picker is to bring its default rule along. */
  account?: () => Code
  /** False where money is paid out: the charge is only typed, by no rule and with no limit. */
  rules?: boolean
  /** False: a typed charge may stand above the amount, until the save stops it. */
  bounded?: boolean
  /** While it is false the charge is switched off and not offered. */
  offered?: () => boolean
  /** Sends a charge of 0 while the switch is off, not nothing. */
  sendsZero?: boolean
}

/**
 * The handling charge of a form that books money through one account, shown by `<HandlingCharge :charge />`.
 * It follows the amount by itself. The form calls `ofAccount` when it sets its account, `ofRecord` when it has
 * loaded a record, and puts `check` among its checks and `...fields()` among the fields that it saves.
 */
export function useHandlingCharge(options: ChargeOptions) {
  const { amount, rules = true, bounded = rules, offered = () => true } = options
  const later = useTimeout()
  /** The last question for an account's default rule. What the user does by hand meanwhile stands against the reply. */
  let question = 0
  const byHand =
    <Args extends unknown[]>(step: (...all: Args) => void) =>
    (...all: Args) => {
      question++
      step(...all)
    }
  const charge = reactive({
    handling_charge_switch: 0,
    charge_money: '' as Code,
    /** The most that can be typed. */
    most: computed((): number => (bounded ? Math.max(0, Number(amount()) || 0) : Infinity)),
    /** The rule in force; 0 for none. */
    charge_id: 0 as Code,
    charge_info: undefined as ChargeRule | undefined,
    /** The rules to choose from. */
    chargeList: [] as ListedRule[],
    /** The rule in force, in words. */
    charge_desc: computed((): string =>
      Number(charge.charge_id) > 0 && charge.charge_info ? describeChargeRule(charge.charge_info) : '',
    ),
    offered: computed(offered),
    ofAccount,
    ofRecord,
    turn: byHand((state: Code) => (charge.handling_charge_switch = Number(state))),
    choose: byHand(choose),
    forget,
    type: byHand(type),
    settle,
    check,
    fields,
  })
  const on = () => charge.offered && charge.handling_charge_switch === 1

  // What follows from the last change: it runs a moment later, or when the form is saved before that.
  let due: (() => void) | undefined
  function settle() {
    const step = due
    due = undefined
    step?.()
  }
  const soon = (step: () => void) => {
    due = step
    later(100, settle)
  }
  /** The amount has changed while the charge was switched off. */
  let outdated = false
  const recompute = () =>
    soon(() => {
      outdated = !on()
      if (on()) charge.charge_money = calculateCharge(amount(), charge.charge_info)
    })
  // Without a rule a charge is only typed, and stands.
  watch(
    () => Number(amount()),
    () => charge.charge_info && recompute(),
  )
  watch(on, () => outdated && recompute())
  watch(
    () => charge.offered,
    (open) => open || (charge.handling_charge_switch = 0),
  )

  function apply(id: Code, rule: ChargeRule) {
    charge.charge_id = id
    charge.charge_info = rule
  }
  /** A rule of the list was chosen. */
  function choose(rule: ListedRule) {
    apply(rule.id, rule)
    recompute()
  }

  /** Takes the account's default rule; an account without one switches the charge off. */
  async function ofAccount(paytype_id: Code) {
    const mine = ++question
    const reply = await callService(FinanceServiceUrl, 'GetPayTypeChargeId', { paytype_id })
    if (!reply || mine !== question) return
    const found = Number(reply.charge_id) > 0
    charge.handling_charge_switch = found && charge.offered ? 1 : 0
    if (found) choose({ ...reply.charge_info, id: reply.charge_id })
  }

  /** Shows the charge that a loaded record was booked with: call it when the record fills the form. */
  async function ofRecord({ charge_amount, charge_id = 0 }: { charge_amount?: Code; charge_id?: Code }) {
    if (!(Number(charge_amount) > 0)) return
    charge.charge_money = charge_amount!
    charge.handling_charge_switch = 1
    charge.charge_id = charge_id
    if (!rules || !(Number(charge_id) > 0)) return
    const quiet = { refused: 'silent', failed: 'silent' } as const
    const reply = await callService(FinanceServiceUrl, 'GetPayTypeChargeInfo', { charge_id }, quiet)
    if (reply && charge.charge_id === charge_id) apply(charge_id, reply.PayTypeChargeInfo)
  }

  /** After "save and new": no rule is shown or sent any more; the last one still charges the next amount. */
  function forget() {
    charge.charge_id = 0
  }

  /** A charge typed by hand stands until the rule, or the amount that it charges, changes. */
  function type(text: Code) {
    charge.charge_money = text
    due = undefined
  }

  function check() {
    settle()
    const money = Number(charge.charge_money)
    return rules && on() && money > 0 && Number(amount()) < money && '输入金额不能小于手续费'
  }

  /** What the record is saved with. */
  function fields(): { charge_id?: Code; charge_amount?: Code } {
    settle()
    if (!on()) return options.sendsZero ? { charge_id: 0, charge_amount: 0 } : {}
    return {
      charge_id: rules && Number(charge.charge_id) > 0 ? charge.charge_id : undefined,
      charge_amount: Number(charge.charge_money) > 0 ? charge.charge_money : undefined,
    }
  }

  if (rules) void listRules().then((list) => (charge.chargeList = list ?? []))
  if (options.account) {
    const picked = useResultFields({ click_pay_type: 0 })
    onShow(() => {
      if (picked.click_pay_type !== 1) return
      picked.click_pay_type = 0
      void ofAccount(options.account!())
    })
  }
  return charge
}
export type HandlingCharge = ReturnType<typeof useHandlingCharge>
