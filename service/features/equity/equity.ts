import { auditStatuses } from '../../../src/shared/approvals'
import { investmentTypes } from '../../../src/shared/equity'
import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  addOrEditRight,
  viewAction,
} from '../../actions'
import {
  type RequestFields,
  allowedActions,
  refuse,
  round,
  toReply,
  approvalStatusReply,
  approvalTrail,
  formatAmount,
} from '../../core'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import { creatorName } from '../../records/office/users'
import { type ShareholderBill, dividend, investment, investmentTitles } from '../../records/money/equity'

type BillKind = typeof investment

/** Saves an investment, a withdrawal or a dividend. The form sends an amount above 0. `sign` is -1 for a withdrawal. */
function save(
  kind: BillKind,
  id: string | undefined,
  fields: RequestFields,
  { book }: Context,
  { sign = 1 } = {},
) {
  const amount = Number(fields.money)
  if (!(amount > 0)) refuse('输入金额不能为0')
  const { charge_amount = '0', charge_id = '0' } = fields // Without a charge in the request, the bill has none.
  if (Number(charge_amount) < 0) refuse('手续费不能小于0')
  const saved = book.save(kind, { ...fields, money: sign * amount, charge_amount, charge_id }, id)
  requireUniqueCustomFields(book, kind, saved)
  return { id: saved.id }
}

const toBillReply = (kind: BillKind, bill: ShareholderBill, context: Context) => {
  return {
    ...toReply(kind, bill),
    category_name: investmentTitles[bill.category_id] ?? '',
    user_name: creatorName(context.company, bill),
    ...approvalStatusReply(bill),
    ...createCustomFieldFormatter(context.book)(bill),
  }
}

function detail(kind: BillKind, bill: ShareholderBill, context: Context) {
  const { book, hasRight } = context
  return {
    ...toBillReply(kind, bill, context),
    ...approvalTrail(book.approval(kind, bill.id)),
    action_list: allowedActions(book, kind, bill, hasRight),
  }
}

function list(kind: BillKind, fields: RequestFields, context: Context) {
  const { book } = context
  const { rows, count } = book.list(kind, { order: '-date', page: fields })
  // Records that await approval or were rejected are listed, but don't count in the total.
  const { money } = book.totals(kind, { where: { audit_status: auditStatuses.approved } }, 'money')
  const totals = { RecordCount: count, TotalMoney: formatAmount(money) }
  return { rows: rows.map((bill) => toBillReply(kind, bill, context)), totals }
}

/** Adds up the records of one kind by shareholder, the largest sum first, with each one's share in percent. */
function sumByShareholder(kind: BillKind, { start_time, end_time }: RequestFields, { book }: Context) {
  const date = { from: start_time, to: end_time }
  const sums = book.sumApprovedBy(kind, 'sponsor_id', { where: { date } }, 'money')
  const total = sums.reduce((sum, { money }) => sum + money, 0)
  return {
    total: formatAmount(total),
    rows: sums
      .toSorted((first, second) => second.money - first.money)
      .map(({ name, money }) => ({
        shareholder_name: name,
        amount: formatAmount(money),
        percent: total ? round((money / total) * 100) : 0,
      })),
  }
}

export const InvestmentBonusService = {
  SaveInvestment: actionWithRight(
    addOrEditRight('investmentbonus_list', 'investmentId'),
    ({ investmentId, ...fields }, context) => {
      const isWithdrawal = fields.category_id === String(investmentTypes.withdrawal)
      const type = isWithdrawal ? investmentTypes.withdrawal : investmentTypes.investment
      const values = { ...fields, category_id: String(type) }
      return save(investment, investmentId, values, context, { sign: isWithdrawal ? -1 : 1 })
    },
  ),
  SaveBonus: actionWithRight(
    addOrEditRight('investmentbonus_list', 'bonusId'),
    ({ bonusId, ...fields }, context) => save(dividend, bonusId, fields, context),
  ),

  GetInvestmentInfo: viewAction(investment, 'investmentId', (bill, context) => ({
    InvestmentInfo: detail(investment, bill, context),
  })),
  GetBonusInfo: viewAction(dividend, 'bonusId', (bill, context) => ({
    BonusInfo: detail(dividend, bill, context),
  })),

  GetInvestmentList: actionWithRight('investmentbonus_list.show', (fields, context) => {
    const { rows, totals } = list(investment, fields, context)
    return { InvestmentList: rows, ...totals }
  }),
  GetBonusList: actionWithRight('investmentbonus_list.show', (fields, context) => {
    const { rows, totals } = list(dividend, fields, context)
    return { BonusList: rows, ...totals }
  }),

  GetInvestmentBonusStatistics: actionWithRight('investmentbonus_list.show', (fields, context) => {
    const investments = sumByShareholder(investment, fields, context)
    const dividends = sumByShareholder(dividend, fields, context)
    return {
      Total_Investment: investments.total,
      Total_Bonus: dividends.total,
      InvestmentStatisticList: investments.rows.map(({ shareholder_name, amount, percent }) => ({
        shareholder_name,
        investment_amount: amount,
        investment_percent: percent,
      })),
      BonusStatisticList: dividends.rows.map(({ shareholder_name, amount, percent }) => ({
        shareholder_name,
        bonus_amount: amount,
        bonus_percent: percent,
      })),
    }
  }),

  ...approvalActions(investment, 'investmentId', {
    audit: 'AuditInvestment',
    applyRevoke: 'ApplyRevokeInvestment',
    auditRevoke: 'AuditRevokeInvestment',
    remove: 'DeleteInvestment',
  }),
  ...approvalActions(dividend, 'bonusId', {
    audit: 'AuditBonus',
    applyRevoke: 'ApplyRevokeBonus',
    auditRevoke: 'AuditRevokeBonus',
    remove: 'DeleteBonus',
  }),
} satisfies Actions
