import { computed, reactive } from 'vue'
import { type FormAttachments, joinAttachments, splitAttachments, uploadError } from '@/shared/attachments'
import { isSponsorRequired, companyProfile } from '@/common/companyCache'
import { useResultFields } from '@/shell/pages'
import { useHandlingCharge } from '../handlingCharge/useHandlingCharge'
import {
  type NumericValue,
  emptyMoneyForm,
  isReferenceMissing,
  useFormDefaults,
} from '../moneyForm/moneyForm'
import type { SaveCheck } from '../save/useSave'
import { type PaymentPart, openPartsEditor, usedParts, sumPaymentParts } from './paymentParts'
import { type PaymentMethod, usePaymentMethods } from './usePaymentMethods'

export interface PaymentOptions<Name extends string = never> {
  /** Type of the categories to choose from, and the name of the one that is preselected. */
  categories?: { type: 'incometype' | 'expendituretype'; defaultName: string }
  /** Refuses a category without its second level, if it has one. */
  requiresSecondLevel?: boolean
  /** Whether a handling charge can be entered. */
  hasCharge: boolean
  chargesByRule: boolean
  /**
   * When the default charge rule of an account is applied: only for the account that is preselected, or also for each
   * account that the user picks. By default 'first' if `chargesByRule`, otherwise never.
   */
  accountRule?: 'first' | 'each'
  /** False: an entered charge may exceed the amount until the form is saved. */
  limitsCharge?: boolean
  /** False: no handler is preselected. */
  hasDefaultHandler?: boolean
  /** Highest total when several accounts pay, in yuan. 0 for no limit. */
  maxTotal?: () => number
  /**
   * For forms where several payment methods share one sum, such as an advance, points and an open debt. `with` contains the
   * other methods by the names of their request fields. See `usePaymentMethods`.
   *
   *     sharedSum: { sum: () => contract.amount_balance, with: { unpay_amount: {}, offset_amount: { available: () => advance } } }
   *     <AmountRow v-model="methods.amounts.offset_amount" :max="methods.maxAmount('offset_amount')" label="抵扣金额" />
   */
  sharedSum?: { sum: () => unknown; with: Record<Name, PaymentMethod> }
}

/**
 * State of a payment form: amount, account or accounts, category, handler, date, charge and attachments. Add `checks()` to
 * the checks of the save and `...requestFields()` to its fields.
 */
export function usePayment<Name extends string = never>(options: PaymentOptions<Name>) {
  const { categories, requiresSecondLevel, hasCharge, chargesByRule, maxTotal = () => 0, sharedSum } = options
  const { accountRule = chargesByRule && 'first' } = options
  const form = useResultFields({
    ...emptyMoneyForm(),
    /** As entered. '' means that nothing was entered; 0 is an amount. */
    amount: '' as NumericValue,
    /** Due date of the unpaid rest. */
    account_period: '',
    payTypeMoneyList: [] as PaymentPart[],
    is_need_invoice: (companyProfile().is_need_invoice ?? 0) as NumericValue,
  })
  const payment = reactive({
    form,
    /** 1: several accounts pay, each with its own charge. */
    more_charge_switch: 0,
    attached: splitAttachments() as FormAttachments,
    /** Amount that is paid now, in yuan. '' if nothing was entered. */
    amount: computed((): NumericValue =>
      payment.more_charge_switch ? sumPaymentParts(form.payTypeMoneyList) || '' : form.amount,
    ),
    switchMode,
    editParts,
  })
  const otherMethods = Object.keys(sharedSum?.with ?? {}) as Name[]
  const methods = usePaymentMethods<Name | 'amount'>(
    sharedSum?.sum ?? (() => Infinity),
    { ...sharedSum?.with, amount: {} } as Record<Name | 'amount', PaymentMethod>,
    reactive({
      ...Object.fromEntries(otherMethods.map((name) => [name, ''])),
      amount: computed({ get: () => payment.amount, set: (amount) => (form.amount = amount) }),
    }) as Record<Name | 'amount', NumericValue>,
  )
  const charge = useHandlingCharge({
    amount: () => payment.amount,
    usesRules: hasCharge && chargesByRule,
    limitsCharge: options.limitsCharge,
    account: hasCharge && accountRule === 'each' ? () => form.paytype_id : undefined,
    isOffered: () => hasCharge && !payment.more_charge_switch,
  })
  useFormDefaults({
    form,
    type: categories?.type,
    defaultCategoryName: categories?.defaultName,
    isNew: true,
    hasDefaultHandler: options.hasDefaultHandler,
    onDefaultAccountSet: (paytype_id) => hasCharge && accountRule && charge.applyAccountRule(paytype_id),
  })

  /** Switches between one account and several (1). Clears what was entered. */
  function switchMode(hasSeveralAccounts: number) {
    payment.more_charge_switch = hasSeveralAccounts
    Object.assign(form, { amount: '', payTypeMoneyList: [] })
    if (hasSeveralAccounts) editParts()
  }
  function editParts() {
    const limit = sharedSum ? methods.maxAmount('amount') : maxTotal()
    // The editor treats a limit of 0 as no limit.
    if (sharedSum && !limit) return
    openPartsEditor(form.payTypeMoneyList, 'payTypeBill', {
      hideType: 1, // without categories
      ...(limit && { max_money: limit }),
    })
  }

  /** `isCovered`: another payment method covers the sum, so the amount may be empty. */
  function checks({ isCovered }: { isCovered: boolean }): SaveCheck[] {
    const { amount, more_charge_switch: hasSeveralAccounts } = payment
    const isPaid = Number(amount) > 0
    const needsSecondLevel = requiresSecondLevel && form.have_child === 1
    return [
      [amount === '' && !isCovered, '请输入金额'],
      [Number(amount) < 0, '输入金额不能小于0'],
      [isPaid && !hasSeveralAccounts && isReferenceMissing(form, 'paytype'), '请选择支付账户'],
      [isPaid && isSponsorRequired() && isReferenceMissing(form, 'sponsor'), '请选择经手人'],
      [isPaid && needsSecondLevel && isReferenceMissing(form, 'category', { level: '2' }), '请选择二级分类'],
      charge.findError,
      [hasSeveralAccounts && !usedParts(form.payTypeMoneyList).length, '请选择收款账户'],
      () => uploadError(payment.attached),
    ]
  }

  const requestFields = () => ({
    ...(categories && {
      category_id: form.category_id,
      category_name: form.category_name,
      category_id2: form.category_id2,
      category_name2: form.category_name2,
    }),
    ...Object.fromEntries(otherMethods.map((name) => [name, Number(methods.amounts[name]) || 0])),
    amount: payment.amount || 0,
    paytype_id: form.paytype_id,
    paytype_name: form.paytype_name,
    sponsor_id: form.sponsor_id,
    sponsor_name: form.sponsor_name,
    account_period: form.account_period,
    is_need_invoice: form.is_need_invoice,
    date: form.date,
    ...charge.requestFields(),
    paytype_list: (payment.more_charge_switch ? usedParts(form.payTypeMoneyList) : []).map((part) => ({
      paytype_id: part.paytype_id,
      paytype_name: part.paytype_name,
      money: part.bill_money,
      charge_amount: part.charge_money,
    })),
    ...joinAttachments(payment.attached),
  })

  return { payment, form, charge, methods, checks, requestFields }
}
