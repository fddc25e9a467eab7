import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  refuse,
  round,
  toReply,
  formatAmount,
} from '../../core'
import { expenditure, income } from '../../records/money/bills'
import { type DebtSide, debtFlows, debtSides } from '../../records/money/debts'
import { accountBad, debtSideByCode } from '../../records/money/offsets'
import { creatorName } from '../../records/office/users'
import { parseSettledDebts, sumSettledDebts } from '../../records/money/openDebts'

// Write-offs: records of their own, or the written-off rest of a debt that a bill has settled.

interface WrittenOffDebt {
  ledger: 'receivable' | 'payable'
  item: number
  amount: number
}
/** Returns the debts that a record has written off. They are either all receivables or all payables. */
const findWrittenOffDebts = (book: Book, id: string | undefined) =>
  book.withHiddenRecords.query<WrittenOffDebt>(
    `select ledger, item, yuan(-amount) as amount from effects
     where +book = @book and record = @id and flow = ${debtFlows.writtenOff} and +ledger in ('receivable', 'payable')`,
    { id: Number(id) || 0 },
  )
const sideOf = ([debt]: WrittenOffDebt[]) => debtSides[debt?.ledger ?? 'receivable']

/** Lists the debts of one side that a record has written off, with the written-off and the open amount. */
function listWrittenOffDebts(book: Book, { ledger, kind }: DebtSide, writtenOff: WrittenOffDebt[]) {
  return writtenOff
    .filter((debt) => debt.ledger === ledger)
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

/** Builds the detail reply for a write-off: a separate record, or the bill with which the debts were written off. */
function toWriteOffReply({ badId }: RequestFields, { book, company, hasRight }: Context) {
  const debts = findWrittenOffDebts(book, badId)
  if (!debts.length) refuse('数据不存在或已被删除')
  const separateRecord = book.find(accountBad, badId)
  const record = separateRecord ?? book.find(income, badId) ?? book.get(expenditure, badId)
  return {
    ...('detail' in record // only bills have this field
      ? { ...toReply(income, record), remark: record.detail }
      : toReply(accountBad, record)),
    amount: formatAmount(round(debts.reduce((sum, { amount }) => sum + amount, 0))),
    user_name: creatorName(company, record),
    receivable_list: listWrittenOffDebts(book, debtSides.receivable, debts),
    payable_list: listWrittenOffDebts(book, debtSides.payable, debts),
    // What a bill has written off can only be deleted together with the bill.
    action_list: {
      delete: separateRecord
        ? allowedActions(book, accountBad, separateRecord, hasRight, sideOf(debts).module).delete
        : '0',
    },
  }
}

/** Returns the right that a write-off needs. It is that for the debts of its side. */
const writeOffRight =
  (operation: 'view' | 'delete') =>
  ({ badId }: RequestFields, { book }: Context) =>
    `${sideOf(findWrittenOffDebts(book, badId)).module}.${operation}` as const

export const FinanceService = {
  SaveAccountBad: actionWithRight(
    ({ bad_type }) => `${debtSideByCode(bad_type).module}.add`,
    ({ cancellation_ids, cancellation_amount, bad_type, ...fields }, { book }) => {
      const settled_list = parseSettledDebts(cancellation_ids, cancellation_amount)
      if (sumSettledDebts(settled_list) !== Number(fields.amount)) refuse('输入金额不等于核销金额')
      const side = debtSideByCode(bad_type).bad_type
      const rows = settled_list.map(({ id, money }) => ({ id, money }))
      return { id: book.save(accountBad, { ...fields, bad_type: side, settled_list: rows }).id }
    },
  ),
  GetAccountBadInfo: actionWithRight(writeOffRight('view'), (fields, context) => ({
    AccountBadInfo: toWriteOffReply(fields, context),
  })),
  DeleteAccountBad: actionWithRight(
    writeOffRight('delete'),
    ({ badId }, { book }) => void book.remove(accountBad, badId),
  ),
} satisfies Actions
