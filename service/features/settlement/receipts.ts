import { isApproved, isPending } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, refuse, formatAmount } from '../../core'
import { type BillFields, requireChargeWithinAmount, saveBill } from '../../records/money/billEntry'
import { type Bill, type BillSide, billSides } from '../../records/money/bills'
import { deriveInvoicedDebts } from '../../records/money/invoicing'
import { pendingDeductions } from '../../records/money/counterpartyBalances'
import { subUnit } from '../../records/masterData/counterparties'
import { type DebtSide, debtSides } from '../../records/money/debts'
import { debtSideByCode } from '../../records/money/offsets'
import { settlementError } from '../../records/money/billSettlement'
import {
  type OpenDebt,
  type SettledDebt,
  parseSettledDebts,
  findOpenDebts,
  requireWithinOpenAmounts,
  sumSettledDebts,
} from '../../records/money/openDebts'

// Payments that settle debts: a bill with the debts that it settles and their amounts.

/**
 * Saves a bill that settles debts: a receipt for receivables, or a payment for payables. Without `fields.money`, the bill's
 * amount is the total of the debts. Refuses more than the open amount of a debt.
 */
export function settleDebts(
  context: Context,
  side: BillSide,
  fields: BillFields,
  debts: SettledDebt[],
): Bill {
  return saveBill(context, side, { money: sumSettledDebts(debts), ...fields }, debts)
}

/** Saves a new bill that settles the debts in the request. Its amount must be their sum. */
function saveReceipt(context: Context, side: BillSide, fields: RequestFields) {
  const debts = parseSettledDebts(fields.cancellation_ids, fields.cancellation_amount)
  if (!debts.length) refuse('请选择来往单位账单')
  if (sumSettledDebts(debts) !== Number(fields.money)) refuse('输入金额不等于核销金额')
  const fixedFields = {
    id: 0,
    date: fields[side.dateField],
    relation_id: 0,
    relation_type: billRelationTypes.none,
    bad_amount: 0,
  }
  const bill = settleDebts(context, side, { ...fields, ...fixedFields }, debts)
  // The bank may deduct a charge from an incoming payment.
  if (side === billSides.income) requireChargeWithinAmount(context, side, bill)
  return { id: bill.id }
}

/** Settles more debts with an existing bill, up to its amount. The approval of the bill doesn't change. */
function settleMoreDebts({ book }: Context, side: BillSide, debts: DebtSide, fields: RequestFields): void {
  const bill = book.get(side.kind, fields[side.idField])
  const { id: billId, money, payee_id, owner_id } = bill
  if (!isPending(bill) && !isApproved(bill)) refuse('该账单未通过审核,不能核销')
  // The correction may have another counterparty, whose debts these aren't.
  if (bill.has_correction) refuse('该账单的更正待审核,不能核销')
  if (owner_id) refuse('该账单由关联单据生成,已用于该单据,不能核销')
  const refusal = settlementError(bill)
  if (refusal) refuse(refusal)

  const addedDebts = parseSettledDebts(fields.cancellation_ids, fields.cancellation_amount)
  if (!addedDebts.length) refuse('收款项不能为空')
  const settled_list = bill.settled_list.map((row) => ({ ...row }))
  for (const debt of addedDebts) {
    book.get(debts.kind, debt.id) // Refuses a debt that the user can't see.
    const row = settled_list.find((settled) => settled.id === debt.id)
    if (row) row.money += debt.money
    else settled_list.push({ bad_amount: 0, ...debt, payee_id })
  }
  if (sumSettledDebts(settled_list) > money) refuse('核销列表项总额不能大于可核销总额')
  const openDebts = findOpenDebts(book.withHiddenRecords, debts.ledger, payee_id, billId)
  const changedRows = settled_list.filter((row) => addedDebts.some(({ id }) => id === row.id))
  requireWithinOpenAmounts(book.withHiddenRecords, debts.kind.title, openDebts, changedRows, {
    isPayment: true,
  })
  // The debts that the bill has settled automatically are kept, and count as selected from now on.
  const { invoiced_list } = deriveInvoicedDebts(debts.billKind)(
    { ...bill, settled_list },
    book.withHiddenRecords,
  )
  book.patch(side.kind, billId, { settled_list, invoiced_list, is_receivablepayable_offset: 0 })
}

/**
 * Builds the rows of a picker for open debts, in the order of `debts`. Leaves out debts that the user can't see. `debts` is
 * the result of `findOpenDebts`.
 */
export function toOpenDebtRows(book: Book, { kind }: DebtSide, debts: OpenDebt[]) {
  const where = { id: debts.map(({ id }) => id) }
  const debtsById = new Map(
    book.selectFields(kind, { where }, 'id', ...debtFields).map((debt) => [debt.id, debt]),
  )
  return debts.flatMap(({ id, open }) => {
    const debt = debtsById.get(id)
    return debt ? { ...debt, amount: formatAmount(debt.amount), amount_balance: formatAmount(open) } : []
  })
}
const debtFields = [
  'payee_id',
  'payee_name',
  'amount',
  'category_id',
  'category_name',
  'date',
  'remark',
  'add_time',
  'payee_project_name',
] as const

const { receivable, payable } = debtSides

export const FinanceService = {
  /** Lists the open debts of a counterparty, in the order in which the company settles them. */
  GetCancellation: actionWithRight(
    ({ cancellation_type }) => `${debtSideByCode(cancellation_type).module}.add`,
    ({ cancellation_type, payee_id }, { book }) => {
      const side = debtSideByCode(cancellation_type)
      const party = Number(payee_id) || 0
      const balanceType = side === receivable ? 'receive_debt' : 'pay_debt'
      return {
        cancellation_list: toOpenDebtRows(book, side, findOpenDebts(book, side.ledger, party)),
        balance_toaudit: formatAmount(pendingDeductions(book, balanceType, [party]).get(party) ?? 0),
        have_payee_project: book.first(subUnit, { payee_id: party }) ? 1 : 0,
      }
    },
  ),

  ReceiveDebt: actionWithRight('receivable_list.add', (fields, context) =>
    saveReceipt(context, billSides.income, fields),
  ),
  PayDebt: actionWithRight('payable_list.add', (fields, context) =>
    saveReceipt(context, billSides.expenditure, fields),
  ),
  ReceiveDebtByIncome: actionWithRight('receivable_list.add', (fields, context) =>
    settleMoreDebts(context, billSides.income, receivable, { ...fields, incomeId: fields.income_id }),
  ),
  PayDebtByExpenditure: actionWithRight('payable_list.add', (fields, context) =>
    settleMoreDebts(context, billSides.expenditure, payable, {
      ...fields,
      expenditureId: fields.expenditure_id,
    }),
  ),
} satisfies Actions
