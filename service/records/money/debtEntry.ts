import type { Context } from '../../actions'
import { type Book, type RequestFields, toReply, approvalStatusText } from '../../core'
import { checkAnswers } from '../basics/answers'
import type { Debt, DebtSide } from './debts'
import { refuseHiddenTask } from './taskBills'

// What writes and lists receivables and payables.

/**
 * Enters a debt, or changes the one with an `id`. Whatever makes debts ends here: the forms, instalments, timed tasks;
 * documents make theirs with `book.setOwned`.
 */
export function enterDebt({ book }: Context, { kind }: DebtSide, fields: Record<string, unknown>): Debt {
  const old = book.find(kind, Number(fields.id) || 0, true)
  const debt = book.save(kind, fields, Number(fields.id) || 0)
  refuseHiddenTask(book, kind.name, debt, old)
  checkAnswers(book, kind, debt)
  return debt
}

/** What is still open of a debt. Before its approval that is all of it. */
export const openOf = ({ audit_status, amount, amount_balance }: Debt) =>
  audit_status === 3 ? amount_balance : amount

/** The `relation_type` of a debt that an order or a contract has made: above 0, its form leaves whom it concerns alone. */
const ofDeal = 5

/** A debt as lists and its detail show it: 1 open, 2 settled. */
export const shownDebt = ({ kind }: DebtSide, debt: Debt, book: Book) => ({
  ...toReply(kind, { ...debt, amount_balance: openOf(debt) }),
  relation_type: debt.relation_type || (debt.contract_id || debt.owner_id ? ofDeal : 0),
  status: openOf(debt) === 0 ? 2 : 1,
  // Where nobody had to approve it there is nothing to tell.
  audit_status_cn: debt.audit_status !== 3 || book.approval(kind, debt.id) ? approvalStatusText(debt) : '',
})

const orders: Record<number, '-add_time' | '-date' | 'add_time' | 'date'> = {
  2: '-date',
  3: 'add_time',
  4: 'date',
}
export const orderOf = ({ sort_order }: RequestFields) => orders[Number(sort_order)] ?? '-add_time'
