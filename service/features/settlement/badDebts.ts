import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type Kind,
  type RequestFields,
  allowedActions,
  kinds,
  refuse,
  round,
  toReply,
  user as users,
  formatAmount,
} from '../../core'
import type { income } from '../../records/money/bills'
import { debtFlows } from '../../records/money/debts'
import { accountBad, sideOf } from '../../records/money/offsets'
import { chosenDebts, sumOf } from '../../records/money/openDebts'

// What was written off: by itself, or by a bill that has collected the rest of a debt.

interface WrittenOff {
  ledger: 'receivable' | 'payable'
  item: number
  amount: number
}
const writtenOffBy = (book: Book, id: string | undefined) =>
  book.unrestricted.query<WrittenOff>(
    `select ledger, item, yuan(-amount) as amount from effects
     where +book = @book and record = @id and flow = ${debtFlows.writtenOff} and +ledger in ('receivable', 'payable')`,
    { id: Number(id) || 0 },
  )

/** The debts of one side that a record has written off, each with how much of it and what is left. */
function debtsOf(book: Book, bad_type: 1 | 2, parts: WrittenOff[]) {
  const { ledger, kind } = sideOf(bad_type)
  return parts
    .filter((part) => part.ledger === ledger)
    .flatMap(({ item, amount }) => {
      const debt = book.find(kind, item)
      if (!debt) return []
      const { id, category_name, date, remark } = debt
      return {
        id,
        category_name,
        date,
        remark,
        cancellation_amount: formatAmount(amount),
        amount: formatAmount(debt.amount),
        amount_balance: formatAmount(debt.amount_balance),
      }
    })
}

function badInfo({ badId }: RequestFields, { book, company, hasRight }: Context) {
  const parts = writtenOffBy(book, badId)
  const [found] = book.query<{ kind: string }>('select kind from records where id = @id and book = @book', {
    id: Number(badId) || 0,
  })
  if (!found || !parts.length) refuse('数据不存在或已被删除')
  const kind = kinds.get(found.kind) as Kind<typeof accountBad.shape & typeof income.shape> // one of them
  const record = book.get(kind, badId)
  const { detail = '', remark = detail, user_id } = record
  const maker = company.find(users, user_id, true)
  const ofItself = kind === accountBad
  const { module } = sideOf(parts[0]!.ledger === 'payable' ? 2 : 1)
  return {
    ...toReply(kind, record),
    amount: formatAmount(round(parts.reduce((sum, { amount }) => sum + amount, 0))),
    remark,
    user_name: maker?.real_name || maker?.user_name || '',
    receivable_list: debtsOf(book, 1, parts),
    payable_list: debtsOf(book, 2, parts),
    // What a bill has written off goes with the bill.
    action_list: { delete: ofItself ? allowedActions(book, kind, record, hasRight, module).delete : '0' },
  }
}

/** The right to a write-off is that to the debts of its side. */
const toIt =
  (operation: 'view' | 'delete') =>
  ({ badId }: RequestFields, { book }: Context) => {
    const [part] = writtenOffBy(book, badId)
    return `${sideOf(part?.ledger === 'payable' ? 2 : 1).module}.${operation}` as const
  }

export const FinanceService = {
  SaveAccountBad: actionWithRight(
    ({ bad_type }) => `${sideOf(bad_type).module}.add`,
    ({ cancellation_ids, cancellation_amount, bad_type, ...fields }, { book }) => {
      const settled_list = chosenDebts(cancellation_ids, cancellation_amount)
      if (sumOf(settled_list) !== Number(fields.amount)) refuse('输入金额不等于核销金额')
      const side = sideOf(bad_type).bad_type
      const rows = settled_list.map(({ id, money }) => ({ id, money }))
      return { id: book.save(accountBad, { ...fields, bad_type: side, settled_list: rows }).id }
    },
  ),
  GetAccountBadInfo: actionWithRight(toIt('view'), (fields, context) => ({
    AccountBadInfo: badInfo(fields, context),
  })),
  DeleteAccountBad: actionWithRight(
    toIt('delete'),
    ({ badId }, { book }) => void book.remove(accountBad, badId),
  ),
} satisfies Actions
