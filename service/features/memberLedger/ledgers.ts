import { balanceFlowNames, balanceFlows, creditFlowNames, creditFlows } from '../../../src/shared/memberFlows'
import { type Actions, type Context, approvalActions, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  allowedActions,
  balance,
  balanceAfter,
  omit,
  refuse,
  toReply,
  formatAmount,
} from '../../core'
import {
  type BalanceEntry,
  type CreditEntry,
  earnPoints,
  memberBalance,
  memberCredit,
  recharge,
} from '../../records/members/ledgers'
import { memberOf } from '../../records/members/members'
import { enterBill } from '../../records/money/billEntry'
import { billSides, income } from '../../records/money/bills'
import { rechargeBill } from '../../records/money/settling'
import { makerOf } from '../../records/office/people'

// The ledgers of what members hold, balance and points: their lists, single entries, and what enters these.

/** Whoever serves members sees what they hold. */
const serving: Right[] = ['billing_cashier.show', 'member_list.view']
/** The lists of one flow, or of one member, have rights of their own. */
const listing =
  (all: Right, flows: Record<number, Right>) =>
  ({ flow_type, payee_id }: RequestFields): Right[] => {
    const own = flows[Number(flow_type)]
    return [all, ...(own ? [own] : []), ...(Number(payee_id) > 0 ? serving : [])]
  }

/** Whoever takes payments enters them; the rest is changed by hand. */
const entering =
  (spent: number, byHand: 'recharge_list' | 'integral_flow') =>
  ({ flow_type }: RequestFields): Right =>
    `${Number(flow_type) === spent ? 'billing_cashier' : byHand}.add`

/**
 * What a request selects, or the flows among that. What came with a bill that was rejected waits until that is entered
 * anew.
 */
function selected(fields: RequestFields, flows?: number[]) {
  const asked = Number(fields.flow_type) || undefined
  return {
    where: {
      audit_status: [1, 3],
      payee_id: fields.payee_id,
      flow_type: flows?.filter((flow) => !asked || flow === asked) ?? asked,
      // The filter says -1 while it doesn't know the shops.
      project_id: Number(fields.project_id) > 0 ? fields.project_id : undefined,
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
    },
    keyword: fields.keyword,
  }
}

/** What the member asked for still holds, or else what the entries asked for have left. */
const left = (book: Book, ledger: string, { payee_id }: RequestFields, ofEntries: () => number) =>
  Number(payee_id) > 0 ? balance(book, ledger, { item: Number(payee_id) }).amount : ofEntries()

function shownBalance(book: Book, entry: BalanceEntry) {
  const { id: record, payee_id: item, date, flow_type } = entry
  return {
    ...toReply(memberBalance, entry),
    flow_type_cn: balanceFlowNames[flow_type]!,
    balance: formatAmount(balanceAfter(book, 'memberBalance', { item }, { date, record }).amount),
  }
}
const shownCredit = (entry: CreditEntry) => ({
  ...omit(toReply(memberCredit, entry), 'worth'),
  flow_type_cn: creditFlowNames[entry.flow_type]!,
})

/** Whether money that was paid in can go: with the bill that it came with, where there is one. */
function origin({ book, hasRight }: Context, entry: BalanceEntry) {
  const bill = book.unrestricted.find(income, entry.owner_id)
  return {
    income_id: bill?.id ?? 0,
    action_list: bill
      ? allowedActions(book, income, bill, hasRight)
      : allowedActions(book, memberBalance, entry, hasRight),
  }
}

/** Requests carry a value above 0; the flow tells in which direction it goes. */
function directed(
  value: string | undefined,
  { flow_type }: RequestFields,
  up: number,
  ...down: number[]
): number {
  if (!(Number(value) > 0)) refuse('输入金额不能为0')
  if (Number(flow_type) === up) return Number(value)
  return down.includes(Number(flow_type)) ? -Number(value) : refuse('流水类型不正确')
}

export const MemberService = {
  GetAccountList: actionWithRight(
    listing('account_flow.show', { 1: 'recharge_list.show', 2: 'consume_list.show' }),
    (fields, { book }) => {
      const { rows, count } = book.list(memberBalance, { ...selected(fields), order: '-date', page: fields })
      const sum = (query: ReturnType<typeof selected>) =>
        book.totals(memberBalance, query, 'amount', 'give_amount')
      const total_balance = left(book, 'memberBalance', fields, () => {
        const { amount, give_amount } = sum(selected({ ...fields, flow_type: '' }))
        return amount + give_amount
      })
      const recharged = sum(selected(fields, [balanceFlows.recharged]))
      return {
        AccountList: rows.map((entry) => shownBalance(book, entry)),
        RecordCount: count,
        total_balance: formatAmount(total_balance),
        recharge_amount: formatAmount(recharged.amount),
        give_amount: formatAmount(recharged.give_amount),
        consume_amount: formatAmount(-sum(selected(fields, [balanceFlows.spent])).amount),
      }
    },
  ),

  GetIntegralList: actionWithRight(
    listing('integral_flow.show', { 7: 'consume_list.show' }),
    (fields, { book }) => {
      const { rows, count } = book.list(memberCredit, { ...selected(fields), order: '-date', page: fields })
      const sum = (query: ReturnType<typeof selected>) =>
        book.totals(memberCredit, query, 'integral').integral
      const { byRecharge, byBalance, byCash, spent } = creditFlows
      return {
        IntegralList: rows.map(shownCredit),
        RecordCount: count,
        total_balance: left(book, 'memberCredit', fields, () => sum(selected({ ...fields, flow_type: '' }))),
        recharge_integral: sum(selected(fields, [byRecharge, byBalance, byCash])),
        consume_integral: -sum(selected(fields, [spent])) + 0,
      }
    },
  ),

  GetAccountInfo: actionWithRight(
    ['account_flow.view', 'recharge_list.view', 'consume_list.view', ...serving],
    ({ accountId }, context) => {
      const entry = context.book.get(memberBalance, accountId)
      const user_name = makerOf(context.company, entry)
      return { AccountInfo: { ...shownBalance(context.book, entry), user_name, ...origin(context, entry) } }
    },
  ),

  GetIntegralInfo: actionWithRight(
    ['integral_flow.view', 'consume_list.view', ...serving],
    ({ integralId }, { book, company, hasRight }) => {
      const entry = book.get(memberCredit, integralId)
      const action_list = allowedActions(book, memberCredit, entry, hasRight)
      return { IntegralInfo: { ...shownCredit(entry), user_name: makerOf(company, entry), action_list } }
    },
  ),

  /** The money that comes in is an income bill; the balance, its gift and its points belong to that. */
  Recharge: actionWithRight('recharge_list.add', (fields, context) => {
    const { book, today } = context
    const { id: payee_id } = memberOf(book, fields.payee_id)
    if (!(Number(fields.amount) > 0)) refuse('输入金额不能为0')
    const bill = enterBill(context, billSides.income, {
      date: fields.date || today,
      money: fields.amount,
      payee_id,
      relation_type: rechargeBill,
      detail: ['会员充值', fields.remark].filter(Boolean).join(' '),
      project_id: fields.project_id,
      category_id: fields.category_id,
      category_name: fields.category_name,
      paytype_id: fields.paytype_id,
      sponsor_id: fields.sponsor_id,
      attach_list: memberBalance.shape.attach_list.fromRequest!(fields),
    })
    const { give_amount, remark } = fields
    return { id: recharge(book, bill, { give_amount, remark }).id }
  }),

  /** A payment from the balance, which may earn points, or a change by hand. */
  SaveAccount: actionWithRight(entering(balanceFlows.spent, 'recharge_list'), (fields, { book, today }) => {
    const { spent, raised, lowered } = balanceFlows
    const amount = directed(fields.amount, fields, raised, lowered, spent)
    const date = fields.date || today
    const entry = book.save(memberBalance, { ...fields, date, amount, give_amount: 0 })
    if (entry.flow_type === spent) earnPoints(book, entry, 'balance', -amount)
    return { id: entry.id }
  }),

  SaveIntegral: actionWithRight(entering(creditFlows.spent, 'integral_flow'), (fields, { book, today }) => {
    const { spent, raised, lowered } = creditFlows
    const integral = directed(fields.integral, fields, raised, lowered, spent)
    const date = fields.date || today
    return { id: book.save(memberCredit, { ...fields, date, integral, per_yuan: 0, worth: 0 }).id }
  }),

  ...approvalActions(memberBalance, 'accountId', { remove: 'DeleteAccount' }),
  ...approvalActions(memberCredit, 'integralId', { remove: 'DeleteIntegral' }),
} satisfies Actions
