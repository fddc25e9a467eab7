import { debtSideCodes } from '../../../src/shared/debts'
import type { Actions } from '../../actions'
import type { Seeder } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { FinanceService as advances } from '../advances/advances'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { type DebtSide, debtSides } from '../../records/money/debts'
import { department } from '../../records/masterData/staff'
import { FinanceService as badDebts } from './badDebts'
import { FinanceService as credits } from './credits'
import { FinanceService as offsets } from './offsets'
import { FinanceService as receipts } from './receipts'

export const dependsOn = ['receivables', 'advances']

const actions: Actions = { ...receipts, ...badDebts, ...credits, ...offsets, ...advances }

/**
 * Adds demo data: debts that were settled by payments, offsets and credits, or written off. Requires the demo data of the
 * features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ daysAgo, bookOn, callAction }) => {
  const start = bookOn(daysAgo(150))
  const findCategoryId = (category_type: string, category_name: string) =>
    start.first(category, { category_type, category_name })!.id
  const paytype_id = start.first(account, { paytype_name: '对公账号' })!.id
  const sponsor_id = start.first(category, { category_type: 'sponsor' })!.id
  const incomeCategoryId = findCategoryId('incometype', '收回应收款')
  const expenseCategoryId = findCategoryId('expendituretype', '偿还应付款')

  /** Request fields for the debts with these remarks, the amounts to be settled, and their total. */
  const settledFields = ({ kind }: DebtSide, amounts: Record<string, number>, suffix: '' | '2' = '') => {
    const amount = Object.values(amounts).reduce((sum, value) => sum + value)
    return {
      [`cancellation_ids${suffix}`]: Object.keys(amounts)
        .map((remark) => start.first(kind, { remark })!.id)
        .join(),
      [`cancellation_amount${suffix}`]: Object.values(amounts).join(),
      amount,
      money: amount,
    }
  }
  /** Calls an action as the app would have done some days ago. */
  const send = (days: number, action: string, party: string, fields: object) => {
    const { id: payee_id } = start.first(counterparty, { customer_name: party })!
    const [date, commonFields] = [daysAgo(days), { payee_id, sponsor_id }]
    const request = { ...commonFields, date, income_date: date, expenditure_date: date, ...fields }
    callAction(days, actions[action]!, request)
  }

  const { receivable, payable } = debtSides
  const received = { category_id: incomeCategoryId, paytype_id }
  const paid = { category_id: expenseCategoryId, paytype_id }

  send(5, 'ReceiveDebt', '晨光文具店', {
    ...received,
    ...settledFields(receivable, { 开学季备货: 6350, 橱窗陈列: 860, 补货: 790 }),
    detail: '三笔一起转账',
  })
  send(11, 'PayDebt', '稳固货架', {
    ...paid,
    ...settledFields(payable, { 仓库货架: 3200 }),
    detail: '货架尾款,先付一部分',
  })
  const { id: department_id } = start.first(department, { department_name: '市场部' })!
  send(1, 'ReceiveDebt', '向日葵幼儿园', {
    ...received,
    ...settledFields(receivable, { 活动室墙面布置: 1600 }),
    department_id,
    detail: '第二期款项',
  })

  send(13, 'SaveAccountBad', '海棠花艺', {
    bad_type: debtSideCodes.receivable,
    ...settledFields(receivable, { 包装纸: 80 }),
    remark: '破损部分不再收取',
  })
  send(10, 'SaveAccountBad', '彩虹颜料', {
    bad_type: debtSideCodes.payable,
    ...settledFields(payable, { 丙烯颜料: 40 }),
    remark: '对方同意抹去零头',
  })

  send(16, 'PreReceivable_HG_Receivable', '云杉咖啡', {
    category_id: incomeCategoryId,
    ...settledFields(receivable, { 杯套和纸袋: 1000 }),
    detail: '用预付款抵扣',
  })
  send(9, 'PrePayable_HG_Payable', '星河印刷', {
    category_id: expenseCategoryId,
    ...settledFields(payable, { 宣传册印刷: 1350 }),
    detail: '用年度预付抵扣',
  })
  send(28, 'SavePrePayable', '云杉咖啡', {
    add_type: 'pre_pay',
    amount: 600,
    paytype_id,
    detail: '员工咖啡卡',
  })
  send(15, 'PreReceivable_HG_PrePayable', '云杉咖啡', { amount: 200, detail: '咖啡卡余额抵预付货款' })
  send(6, 'Receivable_HG_Payable', '悦读书屋', {
    paytype_id,
    income_category_id: incomeCategoryId,
    expenditure_category_id: expenseCategoryId,
    ...settledFields(receivable, { 书展展架: 420 }),
    ...settledFields(payable, { 书展摊位费: 420 }, '2'),
    detail: '摊位费从货款中扣除',
  })
  const credit = start.first(payable.kind, { remark: '来货短少,供应商补偿' })!
  send(7, 'MinusHGCancellation', '恒信纸业', {
    cancellation_type: debtSideCodes.payable,
    data_id: credit.id,
    ...settledFields(payable, { 季度用纸: 600 }),
  })
}
