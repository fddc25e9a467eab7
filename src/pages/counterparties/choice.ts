import type { PageName } from '@/shell/pages'

/** A row of the counterparty picker. */
export interface Choosable {
  id: number
  customer_name: string
  customer_type_name: string
  category_name: string
  /** Of the kind that the picker was opened for. */
  balance?: number | string
  balance_toaudit?: number | string
  have_payee_project: number | string
}

type Target = [page: PageName, query: Record<string, string | number>]

interface BalanceKind {
  label: string
  /** Names the balance in the page that chooses to use some of it up. */
  left?: string
  /** What is said when there is nothing of it. */
  spent?: string
  /** The picker of the bills that the balance is spread over. */
  opens?: (balance: string) => Target
}

const received = '预收货款'
const paid = '预付货款'
const borrowed = '借款余额'
const lent = '借出余额'
const deposit = '押金余额'
const offset = { label: '可对冲金额', spent: '可对冲金额为0' }
const invoice = { label: '开票余额', spent: '可开票余额为0' }

/** The balances that pages ask for by `add_type`. */
const balanceKinds: Record<string, BalanceKind> = {
  pre_receive: { label: received },
  refund_pre_receive: { label: received, left: '剩余可退回预收货款金额' },
  refund_pre_receive_consume: { label: received, left: '剩余可预收货款消费金额' },
  borrow: { label: borrowed },
  pay_loan: { label: borrowed, left: '剩余可偿还借款金额' },
  pay_loan_consume: { label: borrowed, left: '剩余可借款消费金额' },
  receive_deposit: { label: deposit },
  return_deposit: { label: deposit, left: '剩余可退还押金金额' },
  return_deposit_consume: { label: deposit, left: '剩余可押金消费金额' },

  pre_pay: { label: paid },
  refund_pre_pay: { label: paid, left: '剩余可预付货款退回金额' },
  refund_pre_pay_consume: { label: paid, left: '剩余可预付货款消费金额' },
  lend: { label: lent },
  receive_loan: { label: lent, left: '剩余可收回借款金额' },
  receive_loan_consume: { label: lent, left: '剩余可借款消费金额' },
  pay_deposit: { label: deposit },
  retrieve_deposit: { label: deposit, left: '剩余可收回押金金额' },
  retrieve_deposit_consume: { label: deposit, left: '剩余可押金消费金额' },

  receive_debt: { label: '应收款余额' },
  pay_debt: { label: '应付款余额' },

  prereceivable_hg_receivable: {
    ...offset,
    opens: (allMoney) => ['checkPreDbPay', { nextType: 0, comeType: 1, allMoney }],
  },
  prereceivable_hg_prepayable: { ...offset, left: '可对冲金额为' },
  prepayable_hg_payable: {
    ...offset,
    opens: (allMoney) => ['checkPreDbPay', { nextType: 0, comeType: 2, allMoney }],
  },
  receivable_hg_payable: {
    ...offset,
    opens: (allMoney) => ['checkReceivableHgPay', { nextType: 0, comeType: 1, allMoney }],
  },

  income_invoice: { ...invoice, opens: () => ['checkInvoiceList', { nextType: 3, invoice_type: 1 }] },
  expenditure_invoice: { ...invoice, opens: () => ['checkInvoiceList', { nextType: 3, invoice_type: 2 }] },
}

export const balanceLabel = (add_type = '') => balanceKinds[add_type]?.label ?? ''

/** What a tap on a row leads to: fields for the page below, a further picker, or a refusal. */
export type Choice = { back: Record<string, unknown> } | { open: Target } | { refusal: string }

/** `comeType` tells what the page that opened the picker wants with the counterparty. */
export function choose(comeType: string, add_type: string, party: Choosable): Choice {
  const { id: payee_id, customer_name: payee_name, balance, have_payee_project } = party
  const { left, spent = '剩余金额为0', opens } = balanceKinds[add_type] ?? { label: '' }
  const back = { payee_id, payee_name, have_payee_project, comeType }

  if (comeType === '0') return { back }
  // An income or expense only wants to know the debt; it may be 0.
  if (comeType === '5' && !left && !opens) return { back: { ...back, customer_balance: balance } }
  if (Number.parseFloat(String(balance)) <= 0) return { refusal: spent }
  if (left) {
    const change_balance_name = balance ? `${left}: ￥${balance}` : ''
    return { back: { ...back, change_balance_name } }
  }
  const [page, query] = opens?.(String(balance ?? '')) ?? ['checkReceivablePay', { comeType }]
  return { open: [page, { ...query, payee_id, payee_name }] }
}
