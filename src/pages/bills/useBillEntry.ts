import { reactive, watch } from 'vue'
import { splitAttachments } from '@/shared/attachments'
import { companyOptions, companyProfile } from '@/common/companyCache'
import { isSameValue } from '@/common/numbers'
import { useAttributeForm } from '@/components/attributeForm/useAttributeForm'
import { useHandlingCharge } from '@/components/handlingCharge/useHandlingCharge'
import { usualFields, useUsualChoices } from '@/components/moneyForm/moneyForm'
import { forgetCalculator } from '@/components/xlCalculator/forgetCalculator'
import { deferResults, useResultFields, onShow, usePage } from '@/shell/pages'
import { loadedForm } from './entryFields'
import { type Entry, emptyForm, noBalances } from './entryForm'
import { loadSource } from './entryLoad'
import type { Side } from './entrySides'

/** The bill of an entry page: a new one, one to change, correct or copy, or one made from another record. */
export function useBillEntry(side: Side) {
  const page = usePage()
  const { query } = page
  const code = (name: string) => Number(query[name]) || 0
  const copy = query.copy === '1'
  const income = side.what === '收入'

  const form = useResultFields({ ...emptyForm(), is_need_invoice: companyProfile().is_need_invoice ?? 0 })
  /** Whether the company lets bills settle what is open with their counterparty. */
  const mayOffset = !isSameValue(companyOptions().income_expenditure_offset_receivable_payable ?? 1, 0)
  const fromAdvance = () => isSameValue(form.paytype_id, side.advance.id)
  const bill = reactive({
    side,
    form,
    mode: 1 as const,
    id: code('id'),
    copy,
    correction: !!query.correction,
    merged: false,
    declare_id: copy ? 0 : code('declare_id'),
    relation_type: copy ? 0 : code('relation_type'),
    locked: { payee: false, project: false },
    ready_money_switch: 0,
    total_torepaid_amount: 0,
    dividePeriodValue: 1,
    dividePeriodNum: '',
    attached: splitAttachments(),
  })
  const charge = useHandlingCharge({
    amount: () => form.money,
    account: income ? () => form.paytype_id : undefined,
    rules: income,
    // Only an account takes one.
    offered: () => !(Number(form.paytype_id) < 0) && !(Number(form.money) < 0),
  })
  const custom = useAttributeForm({ channel_id: side.channel_id, data_id: bill.id })
  const choices = useUsualChoices({
    form,
    type: side.categories,
    fresh: !bill.id,
    account: (paytype_id) => income && charge.ofAccount(paytype_id),
  })
  const entry: Entry = Object.assign(bill, { charge, custom, choices })

  /** Whether the offset may still switch itself on. The user's own choice stands while the counterparty owes. */
  let suggestsOffset = true
  watch(
    () => Number(form.customer_balance) > 0,
    (owes) => owes || (suggestsOffset = true),
  )
  watch(
    () => Number(form.payee_id),
    (payee) => payee || Object.assign(form, noBalances),
  )
  watch(
    () => Number(form.money) < 0,
    (negative) => negative && (form.is_receivablepayable_offset = 0),
  )

  onShow(() => {
    if (fromAdvance() || !mayOffset)
      Object.assign(form, { customer_balance: 0, is_receivablepayable_offset: 0 })
    if (!fromAdvance()) form.change_balance_name = ''

    const money = Number(form.money)
    if (!suggestsOffset || !(money > 0) || money >= Number(form.customer_balance)) return
    suggestsOffset = false
    const alone = !entry.declare_id && !entry.relation_type
    if (alone && (!entry.id || copy)) form.is_receivablepayable_offset = 1
  })

  /** What a new bill starts with: today, the usual project, and what the page that opened it knows. */
  function start() {
    Object.assign(form, usualFields(query))

    const { bill_money, bill_msg, bill_payee_id, bill_payee_name } = query
    if (Number(bill_money) > 0) form.money = bill_money!
    if (bill_msg) form.detail = bill_msg
    if (Number(bill_payee_id) > 0) form.payee_id = bill_payee_id!
    if (bill_payee_name) form.payee_name = bill_payee_name

    if (!entry.relation_type) return
    const source = code('bill_type') === side.bill_type ? side.sources[entry.relation_type] : undefined
    // Where no record comes to settle it, a project that nobody named stays open to choice.
    entry.locked = { payee: true, project: !!source || Number(form.project_id) > 0 }
    if (entry.declare_id && source) void loadSource(entry, source).then(deferResults())
  }

  /** Shows the bill that was loaded to be changed or copied. */
  function fill(bill: Record<string, any>) {
    Object.assign(form, loadedForm(bill, side, copy))
    choices.complete()
    entry.merged = bill.is_merge_parent === 1 && !copy
    if (!copy) entry.relation_type = Number(bill.relation_type) || 0
    entry.attached = splitAttachments(bill.attach_list)
    const fromPettyCash = copy ? 0 : Number(bill.petty_cash_list?.[0]?.money) || 0
    entry.total_torepaid_amount = fromPettyCash
    entry.ready_money_switch = fromPettyCash > 0 ? 1 : 0
    void entry.charge.ofRecord(bill)
  }

  /** Empties the form for another bill. The mode, its periods and the invoice switch are set for all of them. */
  function startOver() {
    Object.assign(form, emptyForm(), { is_need_invoice: form.is_need_invoice })
    Object.assign(entry, {
      id: 0,
      correction: false,
      merged: false,
      declare_id: 0,
      relation_type: 0,
      locked: { payee: false, project: false },
      ready_money_switch: 0,
      total_torepaid_amount: 0,
      attached: splitAttachments(),
    })
    suggestsOffset = true
    entry.charge.forget()
    if (!income) Object.assign(entry.charge, { handling_charge_switch: 0, charge_money: 0 })
    entry.custom.reset()
    forgetCalculator()
    setTitle()
  }

  const setTitle = () => (page.title = `${entry.id ? '编辑' : '添加'}${side.what}账单`)

  setTitle()
  if (!entry.id) start()
  return { entry, fill, startOver }
}
