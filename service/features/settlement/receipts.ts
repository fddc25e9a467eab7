import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, refuse, formatAmount } from '../../core'
import { type BillFields, boundCharge, enterBill } from '../../records/money/billEntry'
import { type Bill, type Side, billSides } from '../../records/money/bills'
import { awaitedBalance } from '../../records/money/openBalances'
import { subUnit } from '../../records/basics/counterparties'
import { type DebtSide, debtSides } from '../../records/money/debts'
import { sideOf } from '../../records/money/offsets'
import { usedFor } from '../../records/money/settling'
import {
  type OpenDebt,
  type Settled,
  chosenDebts,
  openDebts,
  refuseBeyond,
  sumOf,
} from '../../records/money/openDebts'

// Money that settles debts: one bill, with the debts that it settles and how much of each.

/**
 * Enters a receipt (an income bill) that settles receivables, or a payment (an expense bill) that settles payables. Its
 * fields are those of any bill: one account or several, charges, or an advance in their place. What is chosen of a debt
 * is taken as it is, or refused.
 */
export function settleDebts(context: Context, side: Side, fields: BillFields, debts: Settled[]): Bill {
  return enterBill(context, side, { money: sumOf(debts), ...fields }, debts)
}

function receive(context: Context, side: Side, fields: RequestFields) {
  const debts = chosenDebts(fields.cancellation_ids, fields.cancellation_amount)
  if (!debts.length) refuse('请选择来往单位账单')
  if (sumOf(debts) !== Number(fields.money)) refuse('输入金额不等于核销金额')
  const made = { id: 0, date: fields[side.date], relation_id: 0, relation_type: 0, bad_amount: 0 }
  const bill = settleDebts(context, side, { ...fields, ...made }, debts)
  // Of a payment the bank may keep more than it sends on.
  if (side === billSides.income) boundCharge(context, side, bill)
  return { id: bill.id }
}

/** A bill that stands settles more debts, as far as its money goes. Its approval stays as it is. */
function settleByBill({ book }: Context, side: Side, debts: DebtSide, fields: RequestFields): void {
  const bill = book.get(side.kind, fields[side.id])
  const { id, money, payee_id, audit_status, owner_id } = bill
  if (audit_status !== 1 && audit_status !== 3) refuse('该账单未通过审核,不能核销')
  if (owner_id) refuse('该账单由关联单据生成,已用于该单据,不能核销')
  const used = usedFor(bill)
  if (used) refuse(used)
  const chosen = chosenDebts(fields.cancellation_ids, fields.cancellation_amount)
  if (!chosen.length) refuse('收款项不能为空')
  const settled_list = bill.settled_list.map((row) => ({ ...row }))
  for (const debt of chosen) {
    book.get(debts.kind, debt.id) // one that the user may see
    const row = settled_list.find((each) => each.id === debt.id)
    if (row) row.money += debt.money
    else settled_list.push({ bad_amount: 0, ...debt, payee_id })
  }
  if (sumOf(settled_list) > money) refuse('核销列表项总额不能大于可核销总额')
  const open = openDebts(book.unrestricted, debts.ledger, payee_id, id)
  const more = settled_list.filter((row) => chosen.some(({ id }) => id === row.id))
  refuseBeyond(book.unrestricted, debts.kind.title, open, more, { pays: true })
  // What it settled of itself stays, and is chosen from now on.
  book.patch(side.kind, id, { settled_list, is_receivablepayable_offset: 0 })
}

/** Open debts as pickers list them. */
export function shownDebts(book: Book, { kind }: DebtSide, debts: OpenDebt[]) {
  const where = { id: debts.map(({ id }) => id) }
  const found = new Map(book.selectFields(kind, { where }, 'id', ...told).map((debt) => [debt.id, debt]))
  return debts.flatMap(({ id, open }) => {
    const debt = found.get(id)
    return debt ? { ...debt, amount: formatAmount(debt.amount), amount_balance: formatAmount(open) } : []
  })
}
const told = [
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
  /** What is open with a counterparty, in the order in which it is to be settled. */
  GetCancellation: actionWithRight(
    ({ cancellation_type }) => `${sideOf(cancellation_type).module}.add`,
    ({ cancellation_type, payee_id }, { book }) => {
      const side = sideOf(cancellation_type)
      const party = Number(payee_id) || 0
      const kind = side === receivable ? 'receive_debt' : 'pay_debt'
      return {
        cancellation_list: shownDebts(book, side, openDebts(book, side.ledger, party)),
        balance_toaudit: formatAmount(awaitedBalance(book, kind, [party]).get(party) ?? 0),
        have_payee_project: book.first(subUnit, { payee_id: party }) ? 1 : 0,
      }
    },
  ),

  ReceiveDebt: actionWithRight('receivable_list.add', (fields, context) =>
    receive(context, billSides.income, fields),
  ),
  PayDebt: actionWithRight('payable_list.add', (fields, context) =>
    receive(context, billSides.expenditure, fields),
  ),
  ReceiveDebtByIncome: actionWithRight('receivable_list.add', (fields, context) =>
    settleByBill(context, billSides.income, receivable, { ...fields, incomeId: fields.income_id }),
  ),
  PayDebtByExpenditure: actionWithRight('payable_list.add', (fields, context) =>
    settleByBill(context, billSides.expenditure, payable, {
      ...fields,
      expenditureId: fields.expenditure_id,
    }),
  ),
} satisfies Actions
