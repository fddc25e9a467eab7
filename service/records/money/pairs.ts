import { type Book, refuse } from '../../books'
import { type Bill, expenditure, income } from './bills'

// What a counterparty owes, set off against what it is owed, is an income and an expense bill over the same account. The
// expense belongs to the income: both wait, stand and fall together.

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

/** After a change of the income, the expense is about the same: the two never leave anything in an account. */
export function keepPair(book: Book, bill: Bill): void {
  const [pair] = bill.owner_id ? [] : book.owned(bill, expenditure)
  if (!pair || pair.is_recyclebin) return
  if (pair.money !== bill.money || pair.payee_id !== bill.payee_id)
    refuse('对冲账单不能修改金额和来往单位,请删除后重新对冲')
  book.ownOne(bill, expenditure, Object.fromEntries(common.map((name) => [name, bill[name]])))
}

/** The other bill of a pair, and the write-off that a bill has made, as its detail links to them. */
export function billLinks(book: Book, { id, owner_id, settled_list }: Bill) {
  const [pair] = owner_id ? [] : book.owned({ id }, expenditure)
  return {
    income_id: owner_id && book.whole.find(income, owner_id, true) ? owner_id : 0,
    expenditure_id: pair?.id ?? 0,
    bad_id: settled_list.some(({ bad_amount }) => bad_amount) ? id : 0,
  }
}
