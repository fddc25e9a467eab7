import { type Context, canOpen } from '../../actions'
import { type Book, refuse } from '../../core'
import { type Bill, type Side, expenditure, income } from './bills'
import { debtSides } from './debts'
import { settlingOf } from './settling'

// What a counterparty owes, set off against what it is owed, is an income and an expense bill over the same account. The
// one belongs to the other: both wait, stand and fall together.

const common = [
  'date',
  'paytype_id',
  'payee_id',
  'payee_project_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'detail',
] as const

/** After a change of one, the other is about the same: the two never leave anything in an account. */
export function keepPair(book: Book, { kind }: Side, bill: Bill): void {
  const other = kind === income ? expenditure : income
  const [pair] = bill.owner_id ? [] : book.getOwned(bill, other)
  if (!pair || pair.is_recyclebin) return
  if (pair.money !== bill.money || pair.payee_id !== bill.payee_id)
    refuse('对冲账单不能修改金额和来往单位,请删除后重新对冲')
  book.setSingleOwned(bill, other, Object.fromEntries(common.map((name) => [name, bill[name]])))
}

/** The other bill of a pair, and the write-off that a bill has made, as its detail links to them for those who may open them. */
export function billLinks(context: Context, side: Side, { id, owner_id, settled_list }: Bill) {
  const { book, hasRight } = context
  const { module } = debtSides[settlingOf(side.kind).ledger]
  const pair = (kind: Side['kind']) => {
    const other = owner_id ? book.find(kind, owner_id, true) : book.getOwned({ id }, kind)[0]
    return other && canOpen(context, kind, other) ? other.id : 0
  }
  return {
    income_id: pair(income),
    expenditure_id: pair(expenditure),
    bad_id: hasRight(`${module}.view`) && settled_list.some(({ bad_amount }) => bad_amount) ? id : 0,
  }
}
