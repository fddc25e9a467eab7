import { balanceFlowNames, balanceFlows, creditFlowNames, creditFlows } from '../../../src/shared/memberFlows'
import { auditStatuses } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
import { type Actions, type Context, approvalActions, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  allowedActions,
  balance,
  balanceAfter,
  money,
  omit,
  refuse,
  toReply,
  formatAmount,
  positiveId,
} from '../../core'
import {
  type BalanceEntry,
  type CreditEntry,
  awardPoints,
  memberBalance,
  memberCredit,
  rechargeBalance,
} from '../../records/members/balanceAndPoints'
import { requireMember } from '../../records/members/members'
import { saveBill } from '../../records/money/billEntry'
import { billSides, income } from '../../records/money/bills'
import { creatorName } from '../../records/office/users'

// Service actions for the balance and the points of members: lists of entries, a single entry, and changes.

/** Rights of users who serve members. Each of them is enough to see a member's balance and points. */
const memberServiceRights: Right[] = ['billing_cashier.show', 'member_list.view']
/** Returns the rights of which one is enough to see a list. Lists of a single flow or member have further ones. */
const listRights =
  (all: Right, rightsByFlow: Record<number, Right>) =>
  ({ flow_type, payee_id }: RequestFields): Right[] => {
    const flowRight = rightsByFlow[Number(flow_type)]
    return [all, ...(flowRight ? [flowRight] : []), ...(Number(payee_id) > 0 ? memberServiceRights : [])]
  }

/** Returns the right to add an entry: payments need that of the cashier, manual changes that of `module`. */
const addRight =
  (spent: number, module: 'recharge_list' | 'integral_flow') =>
  ({ flow_type }: RequestFields): Right =>
    `${Number(flow_type) === spent ? 'billing_cashier' : module}.add`

/**
 * Returns the query for the entries that a request selects, optionally only those of certain flows. Entries of a rejected
 * bill are left out until the bill is submitted again.
 */
function entryQuery(fields: RequestFields, flows?: number[]) {
  const requestedFlow = Number(fields.flow_type) || undefined
  return {
    where: {
      audit_status: [auditStatuses.pending, auditStatuses.approved],
      payee_id: fields.payee_id,
      flow_type: flows?.filter((flow) => !requestedFlow || flow === requestedFlow) ?? requestedFlow,
      project_id: positiveId(fields.project_id),
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
    },
    keyword: fields.keyword,
  }
}

/** Returns the current balance of the requested member. Without a member, returns the result of `sumEntries`. */
const balanceOrSum = (book: Book, ledger: string, { payee_id }: RequestFields, sumEntries: () => number) =>
  Number(payee_id) > 0 ? balance(book, ledger, { item: Number(payee_id) }).amount : sumEntries()

function toBalanceEntryReply(book: Book, entry: BalanceEntry) {
  const { id: record, payee_id: item, date, flow_type, amount } = entry
  const isRefund = flow_type === balanceFlows.spent && amount > 0
  return {
    ...toReply(memberBalance, entry),
    flow_type_cn: isRefund ? '消费退回' : balanceFlowNames[flow_type]!,
    balance: formatAmount(balanceAfter(book, 'memberBalance', { item }, { date, record }).amount),
  }
}
const toPointsEntryReply = (entry: CreditEntry) => ({
  ...omit(toReply(memberCredit, entry), 'worth'),
  flow_type_cn: creditFlowNames[entry.flow_type]!,
})

/**
 * Returns the bill that owns an entry, if any, and what the user may do with the entry. A recharge is deleted with its bill.
 */
function ownerBillFields({ book, hasRight }: Context, entry: BalanceEntry) {
  const bill = book.withHiddenRecords.find(income, entry.owner_id, { withCorrection: true })
  return {
    income_id: bill?.id ?? 0,
    action_list: bill
      ? allowedActions(book, income, bill, hasRight)
      : allowedActions(book, memberBalance, entry, hasRight),
  }
}

/**
 * Returns the requested value, negative for flows that lower the balance. Refuses values that aren't positive, and other
 * flows.
 */
function parseSignedValue(
  value: string | undefined,
  { flow_type }: RequestFields,
  { raised, lowered, spent }: Record<'raised' | 'lowered' | 'spent', number>,
): number {
  if (!(Number(value) > 0)) refuse('输入金额不能为0')
  if (Number(flow_type) === raised) return Number(value)
  return [lowered, spent].includes(Number(flow_type)) ? -Number(value) : refuse('流水类型不正确')
}

export const MemberService = {
  GetAccountList: actionWithRight(
    listRights('account_flow.show', {
      [balanceFlows.recharged]: 'recharge_list.show',
      [balanceFlows.spent]: 'consume_list.show',
    }),
    (fields, { book }) => {
      const { rows, count } = book.list(memberBalance, {
        ...entryQuery(fields),
        order: '-date',
        page: fields,
      })
      const sum = (query: ReturnType<typeof entryQuery>) =>
        book.totals(memberBalance, query, 'amount', 'give_amount')
      const total_balance = balanceOrSum(book, 'memberBalance', fields, () => {
        const allFlows = sum(entryQuery({ ...fields, flow_type: '' }))
        return allFlows.amount + allFlows.give_amount
      })
      const recharged = sum(entryQuery(fields, [balanceFlows.recharged]))
      return {
        AccountList: rows.map((entry) => toBalanceEntryReply(book, entry)),
        RecordCount: count,
        total_balance: formatAmount(total_balance),
        recharge_amount: formatAmount(recharged.amount),
        give_amount: formatAmount(recharged.give_amount),
        consume_amount: formatAmount(-sum(entryQuery(fields, [balanceFlows.spent])).amount),
      }
    },
  ),

  GetIntegralList: actionWithRight(
    listRights('integral_flow.show', { [creditFlows.spent]: 'consume_list.show' }),
    (fields, { book }) => {
      const { rows, count } = book.list(memberCredit, { ...entryQuery(fields), order: '-date', page: fields })
      const sum = (query: ReturnType<typeof entryQuery>) =>
        book.totals(memberCredit, query, 'integral').integral
      const { byRecharge, byBalance, byCash, spent } = creditFlows
      const spentPoints = -sum(entryQuery(fields, [spent]))
      return {
        IntegralList: rows.map(toPointsEntryReply),
        RecordCount: count,
        total_balance: balanceOrSum(book, 'memberCredit', fields, () =>
          sum(entryQuery({ ...fields, flow_type: '' })),
        ),
        recharge_integral: sum(entryQuery(fields, [byRecharge, byBalance, byCash])),
        consume_integral: spentPoints || 0, // never -0
      }
    },
  ),

  GetAccountInfo: actionWithRight(
    ['account_flow.view', 'recharge_list.view', 'consume_list.view', ...memberServiceRights],
    ({ accountId }, context) => {
      const entry = context.book.get(memberBalance, accountId)
      const user_name = creatorName(context.company, entry)
      return {
        AccountInfo: {
          ...toBalanceEntryReply(context.book, entry),
          user_name,
          ...ownerBillFields(context, entry),
        },
      }
    },
  ),

  GetIntegralInfo: actionWithRight(
    ['integral_flow.view', 'consume_list.view', ...memberServiceRights],
    ({ integralId }, { book, company, hasRight }) => {
      const entry = book.get(memberCredit, integralId)
      const action_list = allowedActions(book, memberCredit, entry, hasRight)
      return {
        IntegralInfo: { ...toPointsEntryReply(entry), user_name: creatorName(company, entry), action_list },
      }
    },
  ),

  /** Saves the money as an income bill. The bill owns the entries for the balance, the bonus and the points. */
  Recharge: actionWithRight('recharge_list.add', (fields, context) => {
    const { book, today } = context
    const { id: payee_id } = requireMember(book, fields.payee_id)
    if (!(Number(fields.amount) > 0)) refuse('输入金额不能为0')
    // Who approves the bill sees only its text, not the balance entry with the bonus.
    const bonus = money.parse(fields.give_amount ?? '', '赠送金额')
    const topUp = {
      date: fields.date || today,
      money: fields.amount,
      payee_id,
      relation_type: billRelationTypes.memberTopUp,
      detail: ['会员充值', bonus && `赠送${formatAmount(bonus)}元`, fields.remark].filter(Boolean).join(' '),
      project_id: fields.project_id,
      category_id: fields.category_id,
      category_name: fields.category_name,
      paytype_id: fields.paytype_id,
      sponsor_id: fields.sponsor_id,
      attach_list: memberBalance.shape.attach_list.fromRequest!(fields),
    }
    const bill = saveBill(context, billSides.income, topUp, []) // pays no debts
    const { give_amount, remark } = fields
    return { id: rechargeBalance(book, bill, { give_amount, remark }).id }
  }),

  /** Saves a payment from the balance, which may earn points, or a manual change. */
  SaveAccount: actionWithRight(addRight(balanceFlows.spent, 'recharge_list'), (fields, { book, today }) => {
    const amount = parseSignedValue(fields.amount, fields, balanceFlows)
    const date = fields.date || today
    const entry = book.save(memberBalance, { ...fields, date, amount, give_amount: 0 })
    if (entry.flow_type === balanceFlows.spent) awardPoints(book, entry, 'balance', -amount)
    return { id: entry.id }
  }),

  SaveIntegral: actionWithRight(addRight(creditFlows.spent, 'integral_flow'), (fields, { book, today }) => {
    const points = parseSignedValue(fields.integral, fields, creditFlows)
    const date = fields.date || today
    const entry = { ...fields, date, integral: points, per_yuan: 0, worth: 0 }
    return { id: book.save(memberCredit, entry).id }
  }),

  ...approvalActions(memberBalance, 'accountId', { remove: 'DeleteAccount' }),
  ...approvalActions(memberCredit, 'integralId', { remove: 'DeleteIntegral' }),
} satisfies Actions
