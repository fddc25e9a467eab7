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
import { accountBad, debtSideByCode } from '../../records/money/offsets'
import { parseSettledDebts, sumSettledDebts } from '../../records/money/openDebts'

// Write-offs: records of their own, or the written-off rest of a debt that a bill has settled.

interface WriteOffPart {
  ledger: 'receivable' | 'payable'
  item: number
  amount: number
}
const findWriteOffParts = (book: Book, id: string | undefined) =>
  book.unrestricted.query<WriteOffPart>(
    `select ledger, item, yuan(-amount) as amount from effects
     where +book = @book and record = @id and flow = ${debtFlows.writtenOff} and +ledger in ('receivable', 'payable')`,
    { id: Number(id) || 0 },
  )

/** Lists the debts of one side that a record has written off, with the written-off and the open amount. */
function listWrittenOffDebts(book: Book, bad_type: 1 | 2, parts: WriteOffPart[]) {
  const { ledger, kind } = debtSideByCode(bad_type)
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

function toWriteOffReply({ badId }: RequestFields, { book, company, hasRight }: Context) {
  const parts = findWriteOffParts(book, badId)
  const [storedRecord] = book.query<{ kind: string }>(
    'select kind from records where id = @id and book = @book',
    {
      id: Number(badId) || 0,
    },
  )
  if (!storedRecord || !parts.length) refuse('数据不存在或已被删除')
  // The record is of one of these two kinds.
  const kind = kinds.get(storedRecord.kind) as Kind<typeof accountBad.shape & typeof income.shape>
  const record = book.get(kind, badId)
  const { detail = '', remark = detail, user_id } = record
  const creator = company.find(users, user_id, true)
  const isSeparateRecord = (kind as Kind) === accountBad
  const { module } = debtSideByCode(parts[0]!.ledger === 'payable' ? 2 : 1)
  return {
    ...toReply(kind, record),
    amount: formatAmount(round(parts.reduce((sum, { amount }) => sum + amount, 0))),
    remark,
    user_name: creator?.real_name || creator?.user_name || '',
    receivable_list: listWrittenOffDebts(book, 1, parts),
    payable_list: listWrittenOffDebts(book, 2, parts),
    // What a bill has written off can only be deleted together with the bill.
    action_list: {
      delete: isSeparateRecord ? allowedActions(book, kind, record, hasRight, module).delete : '0',
    },
  }
}

/** Returns the right that a write-off needs. It is that for the debts of its side. */
const writeOffRight =
  (operation: 'view' | 'delete') =>
  ({ badId }: RequestFields, { book }: Context) => {
    const [part] = findWriteOffParts(book, badId)
    return `${debtSideByCode(part?.ledger === 'payable' ? 2 : 1).module}.${operation}` as const
  }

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
