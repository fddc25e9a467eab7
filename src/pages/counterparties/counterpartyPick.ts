import { invoiceTypes } from '@/shared/invoices'
import { settlementTypes, nextTypes } from '@/components/settlement/settlementTypes'
import { partyPickerTypes } from '@/components/counterparties/partyTypes'
import type { PageName } from '@/shell/pages'

/** Counterparty in the picker. */
export interface CounterpartyRow {
  id: number
  customer_name: string
  customer_type_name: string
  category_name: string
  /** Balance of the type for which the picker was opened. */
  balance?: number | string
  balance_toaudit?: number | string
  have_payee_project: number | string
}

type PageTarget = [page: PageName, query: Record<string, string | number>]

interface BalanceKind {
  label: string
  /** Label of the balance, for pages that use it up. */
  remainingLabel?: string
  /** Message if the balance is 0. */
  emptyMessage?: string
  /** Page on which the balance is assigned to bills. */
  nextPicker?: (balance: string) => PageTarget
}

const received = '预收货款'
const paid = '预付货款'
const borrowed = '借款余额'
const lent = '借出余额'
const deposit = '押金余额'
const offset = { label: '可对冲金额', emptyMessage: '可对冲金额为0' }
const invoice = { label: '开票余额', emptyMessage: '可开票余额为0' }

/** Types of balances by `add_type`. */
const balanceKinds: Record<string, BalanceKind> = {
  pre_receive: { label: received },
  refund_pre_receive: { label: received, remainingLabel: '剩余可退回预收货款金额' },
  refund_pre_receive_consume: { label: received, remainingLabel: '剩余可预收货款消费金额' },
  borrow: { label: borrowed },
  pay_loan: { label: borrowed, remainingLabel: '剩余可偿还借款金额' },
  pay_loan_consume: { label: borrowed, remainingLabel: '剩余可借款消费金额' },
  receive_deposit: { label: deposit },
  return_deposit: { label: deposit, remainingLabel: '剩余可退还押金金额' },
  return_deposit_consume: { label: deposit, remainingLabel: '剩余可押金消费金额' },

  pre_pay: { label: paid },
  refund_pre_pay: { label: paid, remainingLabel: '剩余可预付货款退回金额' },
  refund_pre_pay_consume: { label: paid, remainingLabel: '剩余可预付货款消费金额' },
  lend: { label: lent },
  receive_loan: { label: lent, remainingLabel: '剩余可收回借款金额' },
  receive_loan_consume: { label: lent, remainingLabel: '剩余可借款消费金额' },
  pay_deposit: { label: deposit },
  retrieve_deposit: { label: deposit, remainingLabel: '剩余可收回押金金额' },
  retrieve_deposit_consume: { label: deposit, remainingLabel: '剩余可押金消费金额' },

  receive_debt: { label: '应收款余额' },
  pay_debt: { label: '应付款余额' },

  prereceivable_hg_receivable: {
    ...offset,
    nextPicker: (allMoney) => [
      'checkPreDbPay',
      { nextType: nextTypes.returnTwoPages, comeType: settlementTypes.receive, allMoney },
    ],
  },
  prereceivable_hg_prepayable: { ...offset, remainingLabel: '可对冲金额为' },
  prepayable_hg_payable: {
    ...offset,
    nextPicker: (allMoney) => [
      'checkPreDbPay',
      { nextType: nextTypes.returnTwoPages, comeType: settlementTypes.pay, allMoney },
    ],
  },
  receivable_hg_payable: {
    ...offset,
    nextPicker: (allMoney) => [
      'checkReceivableHgPay',
      { nextType: nextTypes.returnTwoPages, comeType: settlementTypes.receive, allMoney },
    ],
  },

  income_invoice: {
    ...invoice,
    nextPicker: () => [
      'checkInvoiceList',
      { nextType: nextTypes.returnInvoiceBills, invoice_type: invoiceTypes.output },
    ],
  },
  expenditure_invoice: {
    ...invoice,
    nextPicker: () => [
      'checkInvoiceList',
      { nextType: nextTypes.returnInvoiceBills, invoice_type: invoiceTypes.input },
    ],
  },
}

/** Returns the label of a type of balance (`add_type`), '' if unknown. */
export const balanceLabel = (add_type = '') => balanceKinds[add_type]?.label ?? ''

/** What happens after a tap: `back` contains fields for the page below, `open` is a further page, `refusal` a message. */
export type PickOutcome = { back: Record<string, unknown> } | { open: PageTarget } | { refusal: string }

/**
 * Returns what the counterparty picker does when the user taps `party`. The result contains one of these fields:
 * - `back`: close the picker, and return these fields to the page below.
 * - `open`: open this page, on which the user selects what to settle.
 * - `refusal`: show this message, because the balance isn't above 0.
 *
 * `comeType` and `add_type` are the query parameters with which the picker was opened.
 */
export function counterpartyPickOutcome(
  comeType: string,
  add_type: string,
  party: CounterpartyRow,
): PickOutcome {
  const { id: payee_id, customer_name: payee_name, balance, have_payee_project } = party
  const { remainingLabel, emptyMessage = '剩余金额为0', nextPicker } = balanceKinds[add_type] ?? { label: '' }
  const result = { payee_id, payee_name, have_payee_project, comeType }

  if (comeType === String(partyPickerTypes.plain)) return { back: result }
  // Income and expense bills only show the debt, which may be 0.
  if (comeType === String(partyPickerTypes.showDebt) && !remainingLabel && !nextPicker)
    return { back: { ...result, customer_balance: balance } }
  if (Number.parseFloat(String(balance)) <= 0) return { refusal: emptyMessage }
  if (remainingLabel) {
    const change_balance_name = balance ? `${remainingLabel}: ￥${balance}` : ''
    return { back: { ...result, change_balance_name } }
  }
  const [page, query] = nextPicker?.(String(balance ?? '')) ?? ['checkReceivablePay', { comeType }]
  return { open: [page, { ...query, payee_id, payee_name }] }
}
