import { isApproved } from '../../../src/shared/approvals'
import { documentTypes } from '../../../src/shared/documents'
import type { Context } from '../../actions'
import { type Book, type RequestFields, formatAmount, logOperation, money, refuse, round } from '../../core'
import { parsePaymentAccounts, buildPaymentRecords } from '../../records/deals/payment'
import type { TradeSide } from '../../records/deals/tradeSides'
import { advanceTypeNames, advanceTypes } from '../../records/money/advances'
import { advanceBalance } from '../../records/money/advanceSides'
import { saveBill } from '../../records/money/billEntry'
import { pendingDeductions } from '../../records/money/counterpartyBalances'
import { offsetCredits } from '../../records/money/credits'
import { saveDebt } from '../../records/money/debtEntry'
import { availablePettyCash } from '../../records/money/loans'

/**
 * Records a full or partial payment for the approved contract `fields.contractId`. Refuses a total of 0, or above the amount
 * that is still to be paid. The total consists of these fields:
 * - `pay_amount` is paid from or to the company's accounts.
 * - `offset_amount` is taken from the counterparty's advance.
 * - `petty_cash_amount` is taken from an employee's petty cash (only for purchases).
 * - `unpay_amount` becomes a debt.
 */
export function payContract(context: Context, side: TradeSide, fields: RequestFields): void {
  const { book } = context
  const contract = book.get(side.contract.kind, fields.contractId)
  if (!isApproved(contract)) refuse('该合同尚未审核通过')
  const parseAmount = (field: string) => {
    const amount = money.parse(fields[field] ?? '', field)
    return amount < 0 ? refuse('输入金额不能小于0') : amount
  }
  const paidNow = parseAmount('pay_amount')
  const payment = {
    accounts: parsePaymentAccounts(side, paidNow, fields),
    advance: parseAmount('offset_amount'),
    pettyCash: side.name === 'purchase' ? parseAmount('petty_cash_amount') : 0,
    openAmount: parseAmount('unpay_amount'),
  }
  const sum = round(paidNow + payment.advance + payment.pettyCash + payment.openAmount)
  if (!sum) refuse('请输入财务处理金额')
  if (sum > contract.amount_balance) refuse('财务处理金额大于待处理总额')
  requireAvailableFunds(book, side, contract, payment)

  const paidRecord = { ...contract, op_type: documentTypes.order, order_no: contract.contract_no }
  const { bills, debts } = buildPaymentRecords(book, side, paidRecord, payment, fields)
  for (const bill of bills) {
    const { id } = saveBill(context, side.bills, bill, []) // pays the contract, and no debts
    book.patch(side.bills.kind, id, { contract_id: contract.id })
  }
  for (const debt of debts) {
    const { id } = saveDebt(context, side.debts, debt)
    offsetCredits(book, side.debts, book.patch(side.debts.kind, id, { contract_id: contract.id }))
  }
  // Raises the revision, so that others who have this page open don't enter the same payment again.
  book.patch(side.contract.kind, contract.id, {})
  logOperation(book, `${side.contract.kind.title}财务处理`, contract.contract_no)
}

/**
 * Refuses a payment that takes more from the advance or the petty cash than is available. Other payments that await approval
 * have already taken their part. Otherwise, this payment couldn't be approved after them.
 */
function requireAvailableFunds(
  book: Book,
  { name, advances }: TradeSide,
  { payee_id, employee_id }: { payee_id: number; employee_id: number },
  { advance, pettyCash }: { advance: number; pettyCash: number },
): void {
  if (advance) {
    const balanceType = name === 'sales' ? 'pre_receive' : 'pre_pay'
    const pending = pendingDeductions(book, balanceType, [payee_id]).get(payee_id) ?? 0
    const available = Math.max(0, round(advanceBalance(book.withHiddenRecords, advances, payee_id) - pending))
    const advanceName = advanceTypeNames[advances.ledger][advanceTypes.goods]
    if (advance > available) refuse(`金额不能大于${advanceName}可用余额${formatAmount(available)}`)
  }
  if (pettyCash) {
    const available = availablePettyCash(book, employee_id || -1)
    if (pettyCash > available) refuse(`金额不能大于备用金可用余额${formatAmount(available)}`)
  }
}
