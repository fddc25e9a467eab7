import { reactive, watch } from 'vue'
import { splitAttachments } from '@/shared/attachments'
import { billRelationTypes } from '@/shared/bills'
import { instalmentIntervals } from '@/components/moneyForm/instalments'
import { FinanceServiceUrl } from '@/shared/services'
import { companyOptions, companyProfile } from '@/common/companyCache'
import { isSameValue } from '@/common/numbers'
import { callService } from '@/common/serviceClient'
import { useAttributeForm } from '@/components/attributeForm/useAttributeForm'
import { useHandlingCharge } from '@/components/handlingCharge/useHandlingCharge'
import { defaultFormFields, useFormDefaults } from '@/components/moneyForm/moneyForm'
import { useDefaultDate } from '@/components/rows/useDefaultDate'
import { clearCalculator } from '@/components/xlCalculator/clearCalculator'
import { deferResults, useResultFields, onShow, usePage } from '@/shell/pages'
import { toBillForm } from './billRequestFields'
import {
  type BillEntry,
  emptyBillForm,
  noBalances,
  entryModes,
  exceedsOpenDebts,
  settlesOpenDebts,
} from './billEntryForm'
import { loadBillSource } from './billSource'
import type { BillEntrySide } from './billEntrySides'

const noOriginal = (): BillEntry['original'] => ({ payee_id: 0, settlesDebts: false })

/**
 * Holds the state of a bill's entry page: a new bill, a change, correction or copy of one, or a bill made from another
 * record. `fill` shows a loaded bill, `startOver` empties the form for the next one.
 */
export function useBillEntry(side: BillEntrySide) {
  const page = usePage()
  const { query } = page
  const queryNumber = (name: string) => Number(query[name]) || 0
  const isCopy = query.copy === '1'
  const isIncome = side.label === '收入'

  const form = useResultFields({ ...emptyBillForm(), is_need_invoice: companyProfile().is_need_invoice ?? 0 })
  /** Whether the company lets bills settle the open debts of their counterparty. */
  const canSettleDebts = !isSameValue(companyOptions().income_expenditure_offset_receivable_payable ?? 1, 0)
  const isPaidByAdvance = () => isSameValue(form.paytype_id, side.advanceAccount.id)
  const state = reactive({
    side,
    form,
    mode: entryModes.single,
    id: queryNumber('id'),
    isCopy,
    isCorrection: !!query.correction,
    isSplit: false,
    declare_id: isCopy ? 0 : queryNumber('declare_id'),
    relation_type: isCopy ? billRelationTypes.none : queryNumber('relation_type'),
    sourceDate: '',
    original: noOriginal(),
    locked: { payee: false, project: false },
    ready_money_switch: 0,
    total_torepaid_amount: 0,
    dividePeriodValue: instalmentIntervals.month,
    dividePeriodNum: '',
    attached: splitAttachments(),
  })
  const charge = useHandlingCharge({
    amount: () => form.money,
    account: isIncome ? () => form.paytype_id : undefined,
    usesRules: isIncome,
    // Only real accounts charge for payments.
    isOffered: () => !(Number(form.paytype_id) < 0) && !(Number(form.money) < 0),
  })
  const customFields = useAttributeForm({ channel_id: side.channel_id, data_id: state.id })
  const defaults = useFormDefaults({
    form,
    type: side.categoryType,
    isNew: !state.id,
    onDefaultAccountSet: (paytype_id) => isIncome && charge.applyAccountRule(paytype_id),
  })
  const entry: BillEntry = Object.assign(state, { charge, customFields, choices: defaults })

  // The user's choice to settle open debts is kept until the amount is negative or a counterparty without debts is selected.
  watch(
    () => Number(form.money) < 0 || !(Number(form.customer_balance) > 0),
    (hasNothingToSettle) => {
      if (hasNothingToSettle) form.is_receivablepayable_offset = undefined
    },
  )
  watch(
    () => Number(form.payee_id),
    (payeeId) => {
      if (!payeeId) Object.assign(form, noBalances)
    },
  )
  watch(isPaidByAdvance, (isPaid) => {
    if (!isPaid) void loadOpenDebts()
  })

  // The user may have picked another account or counterparty.
  onShow(() => {
    if (isPaidByAdvance() || !canSettleDebts) form.customer_balance = 0
    if (!isPaidByAdvance()) form.change_balance_name = ''
    keepSettlingDebts()
  })

  /**
   * Makes the bill settle open debts for good if it does so by default now and doesn't exceed them. Call it before the user
   * changes the amount: the customer still owes the money if the new amount is higher than the debts.
   */
  function keepSettlingDebts() {
    if (settlesOpenDebts(entry) && !exceedsOpenDebts(entry)) form.is_receivablepayable_offset = 1
  }

  /** Loads the open debts of the counterparty, for a form that hasn't received them from the picker. */
  async function loadOpenDebts() {
    const { payee_id } = form
    if (!(Number(payee_id) > 0) || !canSettleDebts || isPaidByAdvance()) return
    // Users who may not see debts are refused. Their bills settle none.
    const reply = await callService(
      FinanceServiceUrl,
      side.debt.listAction,
      { payee_id, pageSize: 1 },
      { refused: 'silent' },
    )
    const isStillNeeded = isSameValue(form.payee_id, payee_id) && !isPaidByAdvance()
    if (reply && isStillNeeded) form.customer_balance = reply.balance_amount
  }

  /** Fills a new bill with today's date, the default project and the values in the page's query. */
  function start() {
    Object.assign(form, defaultFormFields(query))

    const { bill_money, bill_msg, bill_payee_id, bill_payee_name } = query
    if (Number(bill_money) > 0) form.money = bill_money!
    if (bill_msg) form.detail = bill_msg
    if (Number(bill_payee_id) > 0) form.payee_id = bill_payee_id!
    if (bill_payee_name) form.payee_name = bill_payee_name

    const source = queryNumber('bill_type') === side.bill_type ? side.sources[entry.relation_type] : undefined
    // If no related record is loaded, the user can still choose a project.
    const hasProject = !!source || Number(form.project_id) > 0
    if (entry.relation_type) entry.locked = { payee: true, project: hasProject }
    // The related record also determines the date.
    if (entry.declare_id && source) void loadBillSource(entry, source).then(deferResults())
    else useDefaultDate(form, () => entry)
  }

  /** Shows the loaded bill that is changed or copied. */
  async function fill(bill: Record<string, any>) {
    Object.assign(form, toBillForm(bill, side, isCopy))
    if (isCopy) entry.sourceDate = form.date
    defaults.fillCategoryDetails()
    entry.isSplit = bill.is_merge_parent === 1 && !isCopy
    entry.original = { payee_id: bill.payee_id, settlesDebts: bill[side.debt.settledField] === 1 }
    if (!isCopy) entry.relation_type = Number(bill.relation_type) || billRelationTypes.none
    entry.attached = splitAttachments(bill.attach_list)
    const paidByPettyCash = isCopy ? 0 : Number(bill.petty_cash_list?.[0]?.money) || 0
    entry.total_torepaid_amount = paidByPettyCash
    entry.ready_money_switch = paidByPettyCash > 0 ? 1 : 0
    void entry.charge.showRecordCharge(bill)
    if (isCopy) await loadOpenDebts()
  }

  /** Empties the form for another bill. The mode, its periods and the invoice switch are kept. */
  function startOver() {
    Object.assign(form, emptyBillForm(), { is_need_invoice: form.is_need_invoice })
    Object.assign(entry, {
      id: 0,
      isCorrection: false,
      isSplit: false,
      declare_id: 0,
      relation_type: billRelationTypes.none,
      sourceDate: '',
      original: noOriginal(),
      locked: { payee: false, project: false },
      ready_money_switch: 0,
      total_torepaid_amount: 0,
      attached: splitAttachments(),
    })
    entry.charge.forgetRule()
    if (!isIncome) Object.assign(entry.charge, { handling_charge_switch: 0, charge_money: 0 })
    entry.customFields.reset()
    clearCalculator()
    setTitle()
  }

  const setTitle = () => (page.title = `${entry.id ? '编辑' : '添加'}${side.label}账单`)

  setTitle()
  if (!entry.id) start()
  return { entry, fill, startOver, keepSettlingDebts }
}
