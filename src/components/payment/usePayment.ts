import { computed, reactive } from 'vue'
import {
  type FormAttachments,
  joinAttachments,
  splitAttachments,
  unfinishedUpload,
} from '@/shared/attachments'
import { isSponsorRequired, companyProfile } from '@/common/companyCache'
import { useResultFields } from '@/shell/pages'
import { useHandlingCharge } from '../handlingCharge/useHandlingCharge'
import { type Code, emptyMoneyForm, lacks, useUsualChoices } from '../moneyForm/moneyForm'
import type { Check } from '../save/useSave'
import { type Part, editParts, partsOf, totalOf } from './parts'
import { type Way, useWays } from './useWays'

export interface PaymentOptions<Name extends string = never> {
  /** Under which categories the money is filed, and the name of the one that is meant for it, where the user may choose. */
  categories?: { type: 'incometype' | 'expendituretype'; usual: string }
  /** Money without a second level is refused, where its category has one. */
  asksSecondLevel?: boolean
  /** A handling charge can be booked with it; by the rules of the accounts, or only typed. */
  charged: boolean
  chargesByRule: boolean
  /** Whose rule charges at once: that of the account that the form starts with, or also that of each one picked. */
  accountRule?: 'first' | 'each'
  /** False: a typed charge may stand above the amount, until the save stops it. */
  bounded?: boolean
  /** False: nobody is the handler until somebody was chosen. */
  usualHandler?: boolean
  /** The most that several accounts pay together; 0 for no limit. */
  most?: () => number
  /**
   * What is paid now shares a sum with other typed amounts: what becomes a debt, what an advance or points pay. They are
   * saved by their names here, and `ways` holds them all:
   *
   *     shares: { sum: () => contract.amount_balance, with: { unpay_amount: {}, offset_amount: { holds: () => advance } } }
   *     <AmountRow v-model="ways.typed.offset_amount" :max="ways.most('offset_amount')" label="抵扣金额" />
   */
  shares?: { sum: () => unknown; with: Record<Name, Way> }
}

/**
 * The money that a record is settled with: how much, through which account or accounts, filed under what. The form puts
 * `checks()` among its checks and `...fields()` among what it saves.
 */
export function usePayment<Name extends string = never>(options: PaymentOptions<Name>) {
  const { categories, asksSecondLevel, charged, chargesByRule, most = () => 0, shares } = options
  const { accountRule = chargesByRule && 'first' } = options
  const form = useResultFields({
    ...emptyMoneyForm(),
    /** As typed: a 0 is an amount, nothing is none. */
    amount: '' as Code,
    /** When the rest falls due. */
    account_period: '',
    payTypeMoneyList: [] as Part[],
    is_need_invoice: (companyProfile().is_need_invoice ?? 0) as Code,
  })
  const payment = reactive({
    form,
    /** 1: over several accounts, each with its own charge. */
    more_charge_switch: 0,
    attached: splitAttachments() as FormAttachments,
    /** What is paid now; '' for nothing. */
    amount: computed((): Code =>
      payment.more_charge_switch ? totalOf(form.payTypeMoneyList) || '' : form.amount,
    ),
    split,
    edit,
  })
  const others = Object.keys(shares?.with ?? {}) as Name[]
  const ways = useWays<Name | 'amount'>(
    shares?.sum ?? (() => Infinity),
    { ...shares?.with, amount: {} } as Record<Name | 'amount', Way>,
    reactive({
      ...Object.fromEntries(others.map((name) => [name, ''])),
      amount: computed({ get: () => payment.amount, set: (amount) => (form.amount = amount) }),
    }) as Record<Name | 'amount', Code>,
  )
  const charge = useHandlingCharge({
    amount: () => payment.amount,
    rules: charged && chargesByRule,
    bounded: options.bounded,
    account: charged && accountRule === 'each' ? () => form.paytype_id : undefined,
    offered: () => charged && !payment.more_charge_switch,
  })
  useUsualChoices({
    form,
    type: categories?.type,
    usual: categories?.usual,
    fresh: true,
    handler: options.usualHandler,
    account: (paytype_id) => charged && accountRule && charge.ofAccount(paytype_id),
  })

  /** Goes over to several accounts, or back to one. What was entered the other way is gone. */
  function split(several: number) {
    payment.more_charge_switch = several
    Object.assign(form, { amount: '', payTypeMoneyList: [] })
    if (several) edit()
  }
  function edit() {
    const limit = shares ? ways.most('amount') : most()
    // Its editor takes a limit of 0 for none.
    if (shares && !limit) return
    editParts(form.payTypeMoneyList, 'payTypeBill', { hideType: 1, ...(limit && { max_money: limit }) })
  }

  /** `covered`: something else pays, so that no amount is needed. */
  function checks(covered: boolean): Check[] {
    const { amount, more_charge_switch: several } = payment
    const paid = Number(amount) > 0
    return [
      [amount === '' && !covered, '请输入金额'],
      [Number(amount) < 0, '输入金额不能小于0'],
      [paid && !several && lacks(form, 'paytype'), '请选择支付账户'],
      [paid && isSponsorRequired() && lacks(form, 'sponsor'), '请选择经手人'],
      [paid && asksSecondLevel && form.have_child === 1 && lacks(form, 'category', '2'), '请选择二级分类'],
      charge.check,
      [several && !partsOf(form.payTypeMoneyList).length, '请选择收款账户'],
      () => unfinishedUpload(payment.attached),
    ]
  }

  const fields = () => ({
    ...(categories && {
      category_id: form.category_id,
      category_name: form.category_name,
      category_id2: form.category_id2,
      category_name2: form.category_name2,
    }),
    ...Object.fromEntries(others.map((name) => [name, Number(ways.typed[name]) || 0])),
    amount: payment.amount || 0,
    paytype_id: form.paytype_id,
    paytype_name: form.paytype_name,
    sponsor_id: form.sponsor_id,
    sponsor_name: form.sponsor_name,
    account_period: form.account_period,
    is_need_invoice: form.is_need_invoice,
    date: form.date,
    ...charge.fields(),
    paytype_list: (payment.more_charge_switch ? partsOf(form.payTypeMoneyList) : []).map((part) => ({
      paytype_id: part.paytype_id,
      paytype_name: part.paytype_name,
      money: part.bill_money,
      charge_amount: part.charge_money,
    })),
    ...joinAttachments(payment.attached),
  })

  return { payment, form, charge, ways, checks, fields }
}
