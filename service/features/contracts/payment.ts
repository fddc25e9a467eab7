import type { Context } from '../../actions'
import { type RequestFields, logOperation, money, refuse, round } from '../../core'
import { accountsIn, paymentRecords } from '../../records/deals/payment'
import type { TradeSide } from '../../records/deals/sides'
import { enterBill } from '../../records/money/billEntry'
import { enterDebt } from '../../records/money/debtEntry'

/**
 * Books money for a contract: what is paid now, what an advance and the employee's petty cash pay, and what becomes a debt.
 * A contract is paid in as many parts as people like, so each is an ordinary bill or debt that names it.
 */
export function payContract(context: Context, side: TradeSide, fields: RequestFields): void {
  const { book } = context
  const contract = book.get(side.contract.kind, fields.contractId)
  if (contract.audit_status !== 3) refuse('该合同尚未审核通过')
  const amount = (name: string) => {
    const given = money.parse(fields[name] ?? '', name)
    return given < 0 ? refuse('输入金额不能小于0') : given
  }
  const now = amount('pay_amount')
  const payment = {
    accounts: accountsIn(side, now, fields),
    advance: amount('offset_amount'),
    pettyCash: side.name === 'purchase' ? amount('petty_cash_amount') : 0,
    open: amount('unpay_amount'),
  }
  const sum = round(now + payment.advance + payment.pettyCash + payment.open)
  if (!sum) refuse('请输入财务处理金额')
  if (sum > contract.amount_balance) refuse('财务处理金额大于待处理总额')

  const paid = { ...contract, op_type: 1, order_no: contract.contract_no }
  const { bills, debts } = paymentRecords(book, side, paid, payment, fields)
  const contract_id = contract.id
  for (const bill of bills)
    book.patch(side.bills.kind, enterBill(context, side.bills, bill).id, { contract_id })
  for (const debt of debts)
    book.patch(side.debts.kind, enterDebt(context, side.debts, debt).id, { contract_id })
  logOperation(book, `${side.contract.kind.title}财务处理`, contract.contract_no)
}
