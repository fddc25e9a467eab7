import { expect, test } from 'vitest'
import { category } from '../../records/masterData/categories'
import { project } from '../../records/masterData/projects'
import type { Reply } from '../../testing'
import { openMemberShop } from '../memberLedger/memberShop.testing'

test('payments of contracts, members and shareholders count once in every report and on the home tab', () => {
  const { ask, recharge, sell, receive, line, head, paid, payee_id, paytype_id, book, project_id } =
    openMemberShop()
  const garden = book.save(project, { project_name: '花房' }).id
  const march = { start_time: '2026-03-01', end_time: '2026-03-31' }
  const criteria = {
    ...march,
    profit_statistics_mode: 1,
    incometype_ids: -1,
    expendituretype_ids: -1,
    receivabletype_ids: -1,
    payabletype_ids: -1,
    reimbursement_ids: -1,
  }
  const figures = () => {
    const { total_profit } = ask('FinanceService.ProfitStatistic2', criteria)
    const { Total_Turnover } = ask('FinanceService.TurnoverStatistic', march)
    const { month_income, month_receivable_money } = ask('UserService.GetStatisticSummary').StatisticSummary
    return [total_profit, Total_Turnover, month_income, month_receivable_money].map(Number)
  }
  const adds = (run: () => unknown) => {
    const before = figures()
    run()
    return figures().map((figure, place) => Math.round((figure - before[place]!) * 100) / 100)
  }
  const contract = (action: string, fields: object): Reply => ask(`ContractInvoiceService.${action}`, fields)

  const signed = { contract_type: 1, status: 1, payee_id, project_id: garden, date: '2026-03-10' }
  const { id: contractId } = contract('SaveContract', { ...signed, product_data: [line(10)] })
  const part = { ...paid(0), contractId, pay_amount: 30, unpay_amount: 10 }
  expect(adds(() => contract('ContractPayment', part))).toEqual([40, 40, 30, 10])
  const [due] = contract('GetContractInfo', { contractId, is_deliver: 1 }).ContactInfo.product_list
  const product_data = [{ ...due, contract_product_id: due.id, id: 0 }]
  const delivery = { op_type: 1, ...head, contract_id: contractId, product_data }
  expect(adds(() => ask('StockService.SaveSales', delivery))).toEqual([0, 0, 0, 0])

  expect(adds(() => recharge(200))).toEqual([200, 200, 200, 0])
  const order = sell(5, { payee_id, is_member_order: 1, project_id })
  expect(adds(() => receive(order, 0, { offset_balance: 50 }))).toEqual([0, 0, 0, 0])

  const sponsor_id = book.save(category, { category_type: 'shareholder', category_name: '甲' }).id
  const investment = { money: 1000, paytype_id, sponsor_id, date: '2026-03-10', category_id: 1 }
  expect(adds(() => ask('InvestmentBonusService.SaveInvestment', investment))).toEqual([0, 0, 0, 0])

  const lists = Object.values(ask('FinanceService.ProjectStatistic', criteria)).filter(Array.isArray)
  const of = (name: string) => lists.flat().find(({ project_name }) => project_name === name)?.profit
  expect([of('花房'), of('城南店')]).toEqual(['40.00', '200.00'])
})
