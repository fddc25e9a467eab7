import { accountFlows } from '../../../src/shared/moneyFlows'
import { balanceChanges } from '../../../src/shared/accounts'
import { type Actions, actionWithRight } from '../../actions'
import {
  type Book,
  type StoredRecord,
  listBalanceChanges,
  listEffects,
  refuse,
  toReply,
  formatAmount,
  formatAmounts,
} from '../../core'
import { account, flowNamesByCode, transfer, earnedOrSpentSql } from '../../records/masterData/accounts'

export const FinanceService = {
  SavePayTypeTransfer: actionWithRight(
    'payment_account.transfer',
    ({ transfer_id, add_time, ...fields }, { book }) => {
      requireVisibleAccounts(book, transfer_id, '修改')
      const saved = book.save(transfer, { ...fields, date: add_time }, transfer_id)
      if (saved.amount <= 0) refuse('输入转账金额不能为0')
      if (saved.charge_amount < 0) refuse('手续费不能小于0')
      if (saved.paytype_id === saved.transfer_paytype_id) refuse('转出账户不能和转入账户一样')
      return { id: saved.id }
    },
  ),

  GetPayTypeTransferList: actionWithRight('payment_account.show', (fields, { book }) => {
    const { rows, count } = book.list(transfer, { order: '-date', page: fields })
    return { PayTypeTransferList: rows.map((row) => toTransferReply(book, row)), RecordCount: count }
  }),

  /** Users who can see the flow of all accounts can open its transfers. */
  GetPayTypeTransferInfo: actionWithRight(
    ['total_flow.show', 'payment_account.show'],
    ({ transferId }, { book }) => ({
      PayTypeTransferInfo: toTransferReply(book, book.get(transfer, transferId, { includeDeleted: true })),
    }),
  ),

  DeletePayTypeTransfer: actionWithRight('payment_account.transfer', ({ transferId }, { book }) => {
    requireVisibleAccounts(book, transferId, '删除')
    book.remove(transfer, transferId)
  }),

  SavePayTypeBalance: actionWithRight(
    'payment_account.balanceset',
    ({ paytype_id, op_type, amount }, { book }) => {
      const { id, initial_balance } = book.get(account, paytype_id)
      const enteredAmount = Number(amount)
      if (!(enteredAmount > 0)) refuse('请输入金额')
      const change = op_type === String(balanceChanges.increase) ? enteredAmount : -enteredAmount
      book.patchAsUser(account, id, { initial_balance: initial_balance + change })
    },
  ),

  GetPayTypeFinanceFlow: actionWithRight('payment_account.show', (fields, { book }) => {
    const accountId = Number(fields.paytype_id) || 0
    const { rows, count } = listEffects(book, 'account', {
      item: accountId,
      order: fields.sort === '2' ? 'date' : '-date',
      page: fields,
    })
    return {
      FinanceFlow: rows.map(({ record, flow, date, payee_name, amount, charge }) => ({
        data_id: record,
        data_type: flow,
        flow_type: flowNamesByCode[flow],
        date,
        payee_name,
        amount: formatAmount(amount - charge),
      })),
      RecordCount: count,
      ...accountTotals(book, accountId),
    }
  }),

  GetPayTypeBalanceChange: actionWithRight(
    ['total_flow.show', 'payment_account.show'],
    (fields, { book }) => {
      const { rows, count } = listBalanceChanges(book, 'account', {
        item: Number(fields.paytype_id),
        flow: Number(fields.flow_type),
        time: { from: fields.start_time, to: fields.end_time },
        page: fields,
      })
      return {
        ChangeList: rows.map(({ item: accountId, flow, operation, charge, time, record, ...sums }) => ({
          paytype_name: book.find(account, accountId, { includeDeleted: true })?.paytype_name,
          flow_type: flow,
          flow_type_cn: flowNamesByCode[flow],
          op_type_cn: operationTitle(flow, operation, sums.amount),
          amount: formatAmount(sums.amount),
          charge_amount: formatAmount(charge),
          balance: formatAmount(sums.balance),
          total_balance: formatAmount(sums.total_balance),
          add_time: time,
          data_id: record,
        })),
        RecordCount: count,
      }
    },
  ),
} satisfies Actions

/** Returns what has changed a balance. For the opening balance of an account, this is whether it was raised or reduced. */
function operationTitle(flow: number, operation: string, amount: number): string {
  if (flow !== accountFlows.openingBalance || operation === '删除') return operation
  return amount > 0 ? '增加' : '减少'
}

type Transfer = StoredRecord<(typeof transfer)['shape']>
const isAccountHidden = (book: Book, id: number) =>
  book.isRestricted && !book.find(account, id, { includeDeleted: true })

/** Converts a transfer into its reply. Hides the name of an account that the user can't see. */
function toTransferReply(book: Book, record: Transfer) {
  const { paytype_id: sourceId, transfer_paytype_id: targetId } = record
  return toReply(transfer, {
    ...record,
    ...(isAccountHidden(book, sourceId) && { paytype_id: 0, paytype_name: hiddenAccountName }),
    ...(isAccountHidden(book, targetId) && {
      transfer_paytype_id: 0,
      transfer_paytype_name: hiddenAccountName,
    }),
  })
}
const hiddenAccountName = '其他账户'

/** Refuses to change or delete a transfer if the user can't see both accounts, since it would change both balances. */
function requireVisibleAccounts(book: Book, id: string | undefined, operation: string): void {
  const record = book.find(transfer, id)
  if (!record) return
  const { paytype_id: sourceId, transfer_paytype_id: targetId } = record
  if (isAccountHidden(book, sourceId) || isAccountHidden(book, targetId))
    refuse(`该转账涉及您无权查看的账户,不能${operation}`)
}

/**
 * Returns an account's current balance and its totals by direction. The totals leave out the initial balance, count refunds
 * by their actual direction, and handling charges as expenses.
 */
function accountTotals(book: Book, accountId: number) {
  type Name = 'amount_balance' | `total_amount_${'income' | 'expenditure' | 'inflow' | 'outflow'}`
  const [sums] = book.query<Record<Name, number>>(
    `select
       yuan(total(amount - charge)) as amount_balance,
       yuan(total(amount) filter (where ${earnedOrSpentSql} and amount > 0)) as total_amount_income,
       yuan(total(charge) - total(amount) filter (where ${earnedOrSpentSql} and amount < 0)) as total_amount_expenditure,
       yuan(total(amount) filter (where flow = ${accountFlows.transferIn})) as total_amount_inflow,
       yuan(total(-amount) filter (where flow = ${accountFlows.transferOut})) as total_amount_outflow
     from effects where book = @book and ledger = 'account' and item = @accountId`,
    { accountId },
  )
  return formatAmounts(sums!)
}
