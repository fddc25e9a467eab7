import { type Actions, type Context, canOpen, viewAction } from '../../actions'
import {
  type RequestFields,
  allowedActions,
  balance,
  listBalanceChanges,
  approvalTrail,
  formatAmount,
} from '../../core'
import { omitUnavailableReferences } from '../../core/references'
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { linkedRecordIds } from '../../records/money/offsetBills'
import {
  type SettlementSide,
  getSettlementSide,
  settlementSides,
  settlementError,
} from '../../records/money/billSettlement'
import { pettyCashUse } from '../../records/money/loans'
import { debtSides } from '../../records/money/debts'
import { listDealsOfBill } from '../../records/deals/dealLinks'
import { relatedRowIfVisible, toBillReply, canOpenSource } from '../../records/money/billReply'
import { type Bill, type BillSide, billSides, expenditure, income } from '../../records/money/bills'
import { reminderPermission } from '../../records/office/reminders'
import { creatorName } from '../../records/office/users'

// The detail page of a bill.

function detail(side: BillSide, bill: Bill, context: Context) {
  const { book, company, hasRight } = context
  const { kind } = side
  const record = toBillReply(side, bill)
  return {
    ...record,
    ...createCustomFieldFormatter(book)(bill),
    user_name: creatorName(company, bill),
    merge_income_list: record.paytype_list,
    petty_cash_list: listPettyCashUses(context, bill),
    // A bill that an advance has paid is also listed with the advances.
    prereceivable_id: visibleAdvanceId(context, settlementSides.income, bill),
    prepayable_id: visibleAdvanceId(context, settlementSides.expenditure, bill),
    ...toSettlementReply(context, getSettlementSide(kind), bill),
    ...linkedRecordIds(context, side, bill),
    ...listDealsOfBill(context, bill),
    ...toBalanceReply(context, bill),
    ...approvalTrail(book.approval(kind, bill.id)),
    action_list: {
      ...allowedActions(book, kind, bill, hasRight),
      ...reminderPermission(hasRight, bill),
      view_relation: canOpenSource(context, bill),
    },
  }
}

/**
 * Returns the detail reply of a bill. If `copy` is '1', a form for a copy starts with the reply. Then it lacks values that the
 * user couldn't choose any more.
 */
function getBillInfo(side: BillSide, bill: Bill, context: Context, { copy }: RequestFields) {
  const reply = detail(side, bill, context)
  return copy === '1' ? omitUnavailableReferences(context.book, side.kind.shape, reply) : reply
}

export const FinanceService = {
  GetIncomeInfo: viewAction(income, 'incomeId', (bill, context, fields) => ({
    IncomeInfo: getBillInfo(billSides.income, bill, context, fields),
  })),
  GetExpenditureInfo: viewAction(expenditure, 'expenditureId', (bill, context, fields) => ({
    ExpenditureInfo: getBillInfo(billSides.expenditure, bill, context, fields),
  })),
} satisfies Actions

/** Returns the debts that a bill has settled, and how much more of the counterparty's debts it could settle. */
function toSettlementReply(context: Context, { ledger }: SettlementSide, bill: Bill) {
  const { book } = context
  const { money, payee_id: party, settled_list, owner_id } = bill
  const openDebt = party ? balance(book, ledger, { party }).amount : 0
  // A bill that belongs to another record, such as a sale, has paid for that record.
  const canSettleMore = !owner_id && !settlementError(bill)
  const unusedAmount = canSettleMore ? settled_list.reduce((rest, settled) => rest - settled.money, money) : 0
  const { kind: debtKind } = debtSides[ledger]
  return {
    cancellation_amount: formatAmount(Math.max(0, Math.min(openDebt, unusedAmount))),
    cancellation_list: settled_list.flatMap(({ id, money, bad_amount }) => {
      // A bill whose amount was reduced may settle nothing of a debt that was selected for it.
      const debt = (money || bad_amount) && book.find(debtKind, id, { includeDeleted: true })
      if (!debt) return []
      const { date, amount, category_name, remark, amount_balance } = debt
      return relatedRowIfVisible(context, debtKind, debt, {
        id,
        date,
        amount: formatAmount(amount),
        category_name,
        remark,
        cancellation_amount: formatAmount(money),
        amount_balance: formatAmount(amount_balance),
      })
    }),
  }
}

/** Returns what petty cash has paid of a bill. The id of the record is 0 if the user may not open it. */
function listPettyCashUses(context: Context, bill: Bill) {
  const [use] = context.book.getOwned(bill, pettyCashUse)
  const id = use && canOpen(context, pettyCashUse, use) ? use.id : 0
  return bill.petty_cash_list
    .filter(({ employee_id }) => employee_id) // 0 in copies from another book
    .map(({ employee_id, money }) => ({ id, employee_id, money: formatAmount(money) }))
}

/** Returns the bill's id if an advance has paid it and the user may see it in the list of advances, else 0. */
function visibleAdvanceId(
  { book, hasRight, user }: Context,
  { advance }: SettlementSide,
  bill: Bill,
): number {
  if (bill.paytype_id !== advance.account) return 0
  return hasRight(`${advance.ledger}_list.view`) || book.isInvolved(bill, user.id) ? bill.id : 0
}

/** Returns the account's balance after the bill, if the user may see it. */
function toBalanceReply({ book, hasRight }: Context, { id, paytype_list }: Bill) {
  const canSeeBalance = hasRight('payment_account.show') || hasRight('total_flow.show')
  const changesOneAccount = !paytype_list.length
  const [latestChange] =
    canSeeBalance && changesOneAccount
      ? listBalanceChanges(book, 'account', { record: id, page: { pageSize: '1' } }).rows
      : []
  if (!latestChange) return { show_balance: '0' }
  const { balance, total_balance, time } = latestChange
  return {
    show_balance: '1',
    balance: formatAmount(balance),
    total_balance: formatAmount(total_balance),
    balance_time: time,
  }
}
