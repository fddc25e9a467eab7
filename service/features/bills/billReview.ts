import { randomBytes } from 'node:crypto'
import { type Actions, type Context, signedInAction, canOpen, viewAction } from '../../actions'
import {
  allowedActions,
  balance,
  listBalanceChanges,
  kinds,
  moduleOf,
  refuse,
  approvalTrail,
  user as users,
  formatAmount,
} from '../../core'
import { answered } from '../../records/basics/answers'
import { billLinks } from '../../records/money/pairs'
import { type Settling, settlingOf, settlings, usedFor } from '../../records/money/settling'
import { pettyCashUse } from '../../records/money/loans'
import { debtSides } from '../../records/money/debts'
import { dealsOf } from '../../records/deals/links'
import { besideIt, shownBill, viewsSource } from '../../records/money/shownBill'
import { type Bill, type Side, billSides, expenditure, income } from '../../records/money/bills'
import { mayRemind } from '../../records/office/reminders'
import { share } from '../../records/office/shares'

// One bill: what its detail page shows, and the keys of shared links.

function detail(side: Side, bill: Bill, context: Context) {
  const { book, company, hasRight } = context
  const { kind } = side
  const maker = company.find(users, bill.user_id, true)
  const record = shownBill(side, bill)
  return {
    ...record,
    ...answered(book)(bill),
    user_name: maker?.real_name || maker?.user_name || '',
    merge_income_list: record.paytype_list,
    petty_cash_list: usedPettyCash(context, bill),
    // What an advance has paid is one of its records, too.
    prereceivable_id: asAdvance(context, settlings.income, bill),
    prepayable_id: asAdvance(context, settlings.expenditure, bill),
    ...settlement(context, settlingOf(kind), bill),
    ...billLinks(context, side, bill),
    ...dealsOf(context, bill),
    ...balanceAfter(context, bill),
    ...approvalTrail(book.approval(kind, bill.id)),
    action_list: {
      ...allowedActions(book, kind, bill, hasRight),
      ...mayRemind(hasRight, bill),
      view_relation: viewsSource(context, bill),
    },
  }
}

export const FinanceService = {
  GetIncomeInfo: viewAction(income, 'incomeId', (bill, context) => ({
    IncomeInfo: detail(billSides.income, bill, context),
  })),
  GetExpenditureInfo: viewAction(expenditure, 'expenditureId', (bill, context) => ({
    ExpenditureInfo: detail(billSides.expenditure, bill, context),
  })),
} satisfies Actions

/** The debts that a bill has settled, and how much more of what its counterparty owes it can settle. */
function settlement(context: Context, { ledger }: Settling, bill: Bill) {
  const { book } = context
  const { money, payee_id: party, settled_list, owner_id } = bill
  const open = party ? balance(book, ledger, { party }).amount : 0
  // What belongs to another record, such as a sale, has paid for that.
  const left =
    owner_id || usedFor(bill) ? 0 : settled_list.reduce((rest, settled) => rest - settled.money, money)
  const { kind } = debtSides[ledger]
  return {
    cancellation_amount: formatAmount(Math.max(0, Math.min(open, left))),
    cancellation_list: settled_list.flatMap(({ id, money }) => {
      const debt = book.find(kind, id, true)
      if (!debt) return []
      const { date, amount, category_name, remark, amount_balance } = debt
      return besideIt(context, kind, debt, {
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

/** What the bill took from an employee's petty cash, each with its own record for those who may open that. */
const usedPettyCash = (context: Context, bill: Bill) =>
  bill.petty_cash_list.length
    ? context.book.getOwned(bill, pettyCashUse).map((use) => {
        const { id, employee_id, money } = use
        return { id: canOpen(context, pettyCashUse, use) ? id : 0, employee_id, money: formatAmount(money) }
      })
    : []

/** Its id where it stands among the advances, for those who may look into them. */
function asAdvance({ book, hasRight, user }: Context, { advance }: Settling, bill: Bill): number {
  if (bill.paytype_id !== advance.account) return 0
  return hasRight(`${advance.ledger}_list.view`) || book.isInvolved(bill, user.id) ? bill.id : 0
}

/** What the bill left in its account, for those who may see that. */
function balanceAfter({ book, hasRight }: Context, { id, paytype_list }: Bill) {
  const allowed = hasRight('payment_account.show') || hasRight('total_flow.show')
  const [last] =
    allowed && !paytype_list.length
      ? listBalanceChanges(book, 'account', { record: id, page: { pageSize: '1' } }).rows
      : []
  if (!last) return { show_balance: '0' }
  const { balance, total_balance, time } = last
  return {
    show_balance: '1',
    balance: formatAmount(balance),
    total_balance: formatAmount(total_balance),
    balance_time: time,
  }
}

/** A record's key, if it has one: it opens this record and nothing else, until it is replaced. */
function shareOf({ book, requireRight, user }: Context, share_type = '', data_id = '') {
  // Sales and purchase contracts share one type.
  const shared = [...kinds.values()].filter(({ shareType: share }) => share === Number(share_type))
  const kind = shared.find((kind) => book.find(kind, data_id)) ?? shared[0] ?? refuse('该数据暂不能分享')
  const record = book.find(kind, data_id)
  if (!record || !book.isInvolved(record, user.id)) requireRight(`${moduleOf(kind, record)}.view`)
  const { id } = record ?? refuse('数据不存在或已被删除')
  const asked = { share_type, data_id: id }
  return { asked, found: book.first(share, asked) }
}
const newKey = () => randomBytes(16).toString('hex')

export const UserService = {
  CreateShare: signedInAction(({ share_type, data_id }, context) => {
    const { asked, found } = shareOf(context, share_type, data_id)
    const { share_key } = found ?? context.book.save(share, { ...asked, share_key: newKey() })
    return { share_key }
  }),

  /** Links sent before open nothing any more. */
  ResetShare: signedInAction(({ share_type, data_id }, context) => {
    const { found } = shareOf(context, share_type, data_id)
    if (found) context.book.save(share, { share_key: newKey() }, found.id)
  }),
} satisfies Actions
