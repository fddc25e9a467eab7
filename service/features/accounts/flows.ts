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
import { account, flowNames, transfer } from '../../records/basics/accounts'

export const FinanceService = {
  SavePayTypeTransfer: actionWithRight(
    'payment_account.transfer',
    ({ transfer_id, add_time, ...fields }, { book }) => {
      refuseHalf(book, transfer_id, '修改')
      const saved = book.save(transfer, { ...fields, date: add_time }, transfer_id)
      if (saved.amount <= 0) refuse('输入转账金额不能为0')
      if (saved.charge_amount < 0) refuse('手续费不能小于0')
      if (saved.paytype_id === saved.transfer_paytype_id) refuse('转出账户不能和转入账户一样')
      return { id: saved.id }
    },
  ),

  GetPayTypeTransferList: actionWithRight('payment_account.show', (fields, { book }) => {
    const { rows, count } = book.list(transfer, { order: '-date', page: fields })
    return { PayTypeTransferList: rows.map((row) => shownTransfer(book, row)), RecordCount: count }
  }),

  /** Whoever sees the flow of all accounts opens what stands in it. */
  GetPayTypeTransferInfo: actionWithRight(
    ['total_flow.show', 'payment_account.show'],
    ({ transferId }, { book }) => ({
      PayTypeTransferInfo: shownTransfer(book, book.get(transfer, transferId, true)),
    }),
  ),

  DeletePayTypeTransfer: actionWithRight('payment_account.transfer', ({ transferId }, { book }) => {
    refuseHalf(book, transferId, '删除')
    book.remove(transfer, transferId)
  }),

  SavePayTypeBalance: actionWithRight(
    'payment_account.balanceset',
    ({ paytype_id, op_type, amount }, { book }) => {
      const { id, initial_balance } = book.get(account, paytype_id)
      const by = Number(amount)
      if (!(by > 0)) refuse('请输入金额')
      book.patchAsUser(account, id, { initial_balance: initial_balance + (op_type === '1' ? by : -by) })
    },
  ),

  GetPayTypeFinanceFlow: actionWithRight('payment_account.show', (fields, { book }) => {
    const item = Number(fields.paytype_id) || 0
    const { rows, count } = listEffects(book, 'account', {
      item,
      order: orders[Number(fields.sort)],
      page: fields,
    })
    return {
      FinanceFlow: rows.map(({ record, flow, date, payee_name, amount }) => ({
        data_id: record,
        data_type: flow,
        flow_type: flowNames[flow],
        date,
        payee_name,
        amount: formatAmount(amount),
      })),
      RecordCount: count,
      ...standing(book, item),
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
        ChangeList: rows.map(({ item, flow, operation, charge, time, record, ...sums }) => ({
          paytype_name: book.find(account, item, true)?.paytype_name,
          flow_type: flow,
          flow_type_cn: flowNames[flow],
          op_type_cn: flow === 11 && operation !== '删除' ? (sums.amount > 0 ? '增加' : '减少') : operation,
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

type Transfer = StoredRecord<(typeof transfer)['shape']>
const isHidden = (book: Book, id: number) => book.isRestricted && !book.find(account, id, true)

/** Whoever sees one account of a transfer is told nothing of the other. */
function shownTransfer(book: Book, record: Transfer) {
  const [from, to] = [record.paytype_id, record.transfer_paytype_id].map((id) => isHidden(book, id))
  return toReply(transfer, {
    ...record,
    ...(from && { paytype_id: 0, paytype_name: otherAccount }),
    ...(to && { transfer_paytype_id: 0, transfer_paytype_name: otherAccount }),
  })
}
const otherAccount = '其他账户'

/** A change would move the money of both accounts. */
function refuseHalf(book: Book, id: string | undefined, how: string): void {
  const found = book.find(transfer, id)
  if (found && [found.paytype_id, found.transfer_paytype_id].some((each) => isHidden(book, each)))
    refuse(`该转账涉及您无权查看的账户,不能${how}`)
}

const orders: Record<number, '-record' | 'date' | '-date'> = { 1: '-record', 2: 'date', 3: '-date' }

/**
 * An account's balance, and what came in and went out besides its initial balance. What goes against its kind, such
 * as a refund, counts where it went; handling charges are spent.
 */
function standing(book: Book, item: number) {
  type Name = 'amount_balance' | `total_amount_${'income' | 'expenditure' | 'inflow' | 'outflow'}`
  const [sums] = book.query<Record<Name, number>>(
    `select
       yuan(total(amount - charge)) as amount_balance,
       yuan(total(amount) filter (where flow < 9 and amount > 0)) as total_amount_income,
       yuan(total(charge) - total(amount) filter (where flow < 9 and amount < 0)) as total_amount_expenditure,
       yuan(total(amount) filter (where flow = 9)) as total_amount_inflow,
       yuan(total(-amount) filter (where flow = 10)) as total_amount_outflow
     from effects where book = @book and ledger = 'account' and item = @item`,
    { item },
  )
  return formatAmounts(sums!)
}
