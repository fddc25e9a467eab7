import { type Actions, type Context, decisions, needs, saving, viewing } from '../../actions'
import { type Request, actionsOn, refuse, round, shown, statusText, trail, yuan } from '../../books'
import { answered, checkAnswers } from '../../records/basics/answers'
import { makerOf } from '../../records/office/people'
import { type ShareholderBill, dividend, investment, investmentNames } from '../../records/money/equity'

type BillKind = typeof investment

function save(kind: BillKind, id: string | undefined, fields: Request, { book }: Context, sign = 1) {
  const amount = Number(fields.money)
  if (!(amount > 0)) refuse('输入金额不能为0')
  const { charge_amount = '0', charge_id = '0' } = fields // a bill that tells none has none
  if (Number(charge_amount) < 0) refuse('手续费不能小于0')
  const saved = book.save(kind, { ...fields, money: sign * amount, charge_amount, charge_id }, id)
  checkAnswers(book, kind, saved)
  return { id: saved.id }
}

const shownBill = (kind: BillKind, bill: ShareholderBill, context: Context) => {
  return {
    ...shown(kind, bill),
    category_name: investmentNames[bill.category_id] ?? '',
    user_name: makerOf(context.company, bill),
    status: bill.audit_status,
    status_cn: statusText(bill),
    ...answered(context.book)(bill),
  }
}

function detail(kind: BillKind, bill: ShareholderBill, context: Context) {
  const { book, may } = context
  return {
    ...shownBill(kind, bill, context),
    ...trail(book.approval(kind, bill.id)),
    action_list: actionsOn(book, kind, bill, may),
  }
}

function list(kind: BillKind, fields: Request, context: Context) {
  const { book } = context
  const { rows, count } = book.list(kind, { order: '-date', page: fields })
  // What waits or was rejected is listed, and counts nowhere.
  const { money } = book.total(kind, { where: { audit_status: 3 } }, 'money')
  const all = { RecordCount: count, TotalMoney: yuan(money) }
  return { rows: rows.map((bill) => shownBill(kind, bill, context)), all }
}

/** What a kind comes to with each shareholder in a period, the largest first, and each one's share in percent. */
function byShareholder(kind: BillKind, { start_time, end_time }: Request, { book }: Context) {
  const date = { from: start_time, to: end_time }
  const sums = book.sums(kind, 'sponsor_id', { where: { date } }, 'money')
  const total = sums.reduce((sum, { money }) => sum + money, 0)
  return {
    total: yuan(total),
    rows: sums
      .toSorted((one, other) => other.money - one.money)
      .map(({ name, money }) => ({
        shareholder_name: name,
        amount: yuan(money),
        percent: total ? round((money / total) * 100) : 0,
      })),
  }
}

export const InvestmentBonusService = {
  SaveInvestment: needs(
    saving('investmentbonus_list', 'investmentId'),
    ({ investmentId, ...fields }, context) => {
      const withdrawn = fields.category_id === '2'
      const given = { ...fields, category_id: withdrawn ? '2' : '1' }
      return save(investment, investmentId, given, context, withdrawn ? -1 : 1)
    },
  ),
  SaveBonus: needs(saving('investmentbonus_list', 'bonusId'), ({ bonusId, ...fields }, context) =>
    save(dividend, bonusId, fields, context),
  ),

  GetInvestmentInfo: viewing(investment, 'investmentId', (bill, context) => ({
    InvestmentInfo: detail(investment, bill, context),
  })),
  GetBonusInfo: viewing(dividend, 'bonusId', (bill, context) => ({
    BonusInfo: detail(dividend, bill, context),
  })),

  GetInvestmentList: needs('investmentbonus_list.show', (fields, context) => {
    const { rows, all } = list(investment, fields, context)
    return { InvestmentList: rows, ...all }
  }),
  GetBonusList: needs('investmentbonus_list.show', (fields, context) => {
    const { rows, all } = list(dividend, fields, context)
    return { BonusList: rows, ...all }
  }),

  GetInvestmentBonusStatistics: needs('investmentbonus_list.show', (fields, context) => {
    const [invested, paid] = [investment, dividend].map((kind) => byShareholder(kind, fields, context))
    return {
      Total_Investment: invested!.total,
      Total_Bonus: paid!.total,
      InvestmentStatisticList: invested!.rows.map(({ shareholder_name, amount, percent }) => ({
        shareholder_name,
        investment_amount: amount,
        investment_percent: percent,
      })),
      BonusStatisticList: paid!.rows.map(({ shareholder_name, amount, percent }) => ({
        shareholder_name,
        bonus_amount: amount,
        bonus_percent: percent,
      })),
    }
  }),

  ...decisions(investment, 'investmentId', {
    audit: 'AuditInvestment',
    applyRevoke: 'ApplyRevokeInvestment',
    auditRevoke: 'AuditRevokeInvestment',
    remove: 'DeleteInvestment',
  }),
  ...decisions(dividend, 'bonusId', {
    audit: 'AuditBonus',
    applyRevoke: 'ApplyRevokeBonus',
    auditRevoke: 'AuditRevokeBonus',
    remove: 'DeleteBonus',
  }),
} satisfies Actions
