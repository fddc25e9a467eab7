import { randomBytes } from 'node:crypto'
import type { Actions, Context } from '../../actions'
import { answered } from '../categories/attributes'
import { shownBill } from './bills'
import { balance, changes, refuse, round, trail, user as users, type Book } from '../../books'
import { billSides, type Bill } from './kinds'
import { settlings } from '../settlement/settling'
import { share } from './shareKind'
import { tellOfBill } from '../home/messages'

// One bill: what its detail page shows, the decisions taken there, and the keys of shared links.

export const FinanceService: Actions = { ...actions('Income'), ...actions('Expenditure') }

function actions(name: keyof typeof billSides): Actions {
  const side = billSides[name]
  const { kind, module, id } = side

  return {
    [`Get${name}Info`]: (fields, context) => {
      const { book, company, need, may } = context
      need(module, 'view')
      const bill = book.get(kind, fields[id], true)
      const maker = company.find(users, bill.user_id, true)
      return {
        [`${name}Info`]: {
          ...shownBill(side, bill),
          ...answered(book)(bill),
          user_name: maker?.real_name || maker?.user_name || '',
          merge_income_list: bill.paytype_list,
          ...settlement(book, settlings[kind.name as keyof typeof settlings].ledger, bill),
          ...balanceAfter(context, bill),
          ...trail(book.approval(kind, bill.id)),
          action_list: book.actions(kind, bill, (operation) => may(module, operation)),
        },
      }
    },

    [`Audit${name}`]: (fields, { book }) =>
      tellOfBill(book, kind, book.audit(kind, fields[id], fields), fields.remark),
    [`ApplyRevoke${name}`]: (fields, { book, need }) => {
      need(module, 'edit')
      book.applyRevoke(kind, fields[id], fields)
    },
    [`AuditRevoke${name}`]: (fields, { book }) => void book.auditRevoke(kind, fields[id], fields),
    [`${name}ChangeStatus`]: (fields, { book }) => void book.reopen(kind, fields[id]),
  }
}

/** The debts that a bill has settled, and how much more of what its counterparty owes it can settle. */
function settlement(book: Book, ledger: string, { money, payee_id: party, settled_list }: Bill) {
  const open = party ? balance(book, ledger, { party }).amount : 0
  const left = settled_list.reduce((rest, settled) => rest - settled.money, money)
  return {
    cancellation_amount: round(Math.max(0, Math.min(open, left))),
    cancellation_list: settled_list.map(({ id, money }) => ({
      ...book.ask<object>(
        `select id, date, amount, fields ->> '$.category_name' as category_name, fields ->> '$.remark' as remark
         from records where id = @id and book = @book`,
        { id },
      )[0],
      cancellation_amount: money,
      amount_balance: balance(book, ledger, { item: id }).amount,
    })),
  }
}

/** What the bill left in its account, for those who may see that. */
function balanceAfter({ book, may }: Context, { id, paytype_list }: Bill) {
  const allowed = may('payment_account', 'show') || may('total_flow', 'show')
  const [last] =
    allowed && !paytype_list.length
      ? changes(book, 'account', { record: id, page: { pageSize: '1' } }).rows
      : []
  if (!last) return { show_balance: '0' }
  const { balance, total_balance, time } = last
  return { show_balance: '1', balance, total_balance, balance_time: time }
}

/** The kinds of record that can be shared, by `share_type`. */
const shareable: Record<number, (typeof billSides)[keyof typeof billSides]> = {
  1: billSides.Income,
  2: billSides.Expenditure,
}

/** A record's key, if it has one: it opens this record and nothing else, until it is replaced. */
function shareOf({ book, need }: Context, share_type = '', data_id = '') {
  const { kind, module } = shareable[Number(share_type)] ?? refuse('该数据暂不能分享')
  need(module, 'view')
  const { id } = book.get(kind, data_id)
  const asked = { share_type, data_id: id }
  return { asked, found: book.first(share, asked) }
}
const newKey = () => randomBytes(16).toString('hex')

export const UserService: Actions = {
  CreateShare: ({ share_type, data_id }, context) => {
    const { asked, found } = shareOf(context, share_type, data_id)
    const { share_key } = found ?? context.book.save(share, { ...asked, share_key: newKey() })
    return { share_key }
  },

  /** Links sent before open nothing any more. */
  ResetShare: ({ share_type, data_id }, context) => {
    const { found } = shareOf(context, share_type, data_id)
    if (found) context.book.save(share, { share_key: newKey() }, found.id)
  },
}
