import { expect, test } from 'vitest'
import { auditSetting, balance } from '../../core'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { openCompany, type Reply } from '../../testing'

function open() {
  const { ask, addUser, book } = openCompany()
  const { id: paytype_id } = book.first(account)!
  const [one, other] = ['甲', '乙'].map(
    (category_name) => book.save(category, { category_type: 'shareholder', category_name }).id,
  )
  const before = balance(book, 'account').amount
  const service = (action: string, fields: object = {}) => ask(`InvestmentBonusService.${action}`, fields)
  const save = (action: string, money: number, more: object = {}): number =>
    service(action, { money, paytype_id, sponsor_id: one, date: '2026-03-10', ...more }).id
  return {
    addUser: addUser,
    book,
    service,
    save,
    one,
    other,
    moved: () => balance(book, 'account').amount - before,
  }
}

test('investments, withdrawals and dividends change the account balance, including handling charges', () => {
  const { service, save, moved, other } = open()
  const paid = save('SaveInvestment', 1000, { category_id: 1, charge_amount: 5 })
  save('SaveInvestment', 200, { category_id: 2, sponsor_id: other })
  save('SaveBonus', 100, { charge_amount: 1 })
  expect(moved()).toBe(1000 - 5 - 200 - 100 - 1)

  const { InvestmentList, TotalMoney } = service('GetInvestmentList')
  expect(TotalMoney).toBe('800.00')
  expect(InvestmentList.map((row: Reply) => [row.category_name, row.money])).toEqual([
    ['股东撤资', '-200.00'],
    ['股东投资', '1000.00'],
  ])

  // A record that is saved without a handling charge has none.
  save('SaveInvestment', 900, { investmentId: paid, category_id: 1 })
  expect(moved()).toBe(900 - 200 - 100 - 1)
  service('DeleteInvestment', { investmentId: paid })
  expect(moved()).toBe(-301)
  expect(service('GetInvestmentInfo', { investmentId: paid }).InvestmentInfo.is_recyclebin).toBe(1)

  for (const money of [0, -5]) expect(() => save('SaveBonus', money)).toThrow('输入金额不能为0')
  expect(() => save('SaveBonus', 5, { sponsor_id: 0 })).toThrow('股东不能为空')
})

test("records that await approval don't count in the list's total or in the statistics", () => {
  const { book, service, save } = open()
  save('SaveInvestment', 300)
  save('SaveBonus', 50)
  const { id: user_id, name: user_name } = book.actor.user
  const audit_user_list = [{ user_id, user_name, audit_user_group_id: 0 }]
  for (const workflow_type of [1001, 1002]) book.save(auditSetting, { workflow_type, audit_user_list })
  const waiting = save('SaveInvestment', 100)
  save('SaveBonus', 20)
  const readTotals = () => {
    const { Total_Investment, Total_Bonus } = service('GetInvestmentBonusStatistics')
    const [invested, paid] = [service('GetInvestmentList'), service('GetBonusList')]
    expect([invested.TotalMoney, paid.TotalMoney]).toEqual([Total_Investment, Total_Bonus])
    return [invested.RecordCount, Total_Investment, Total_Bonus]
  }
  expect(readTotals()).toEqual([2, '300.00', '50.00'])
  service('AuditInvestment', { investmentId: waiting, auditType: 1 })
  expect(readTotals()).toEqual([2, '400.00', '50.00'])
})

test("shareholders' percentages add up to 100, and are 0 if the total is 0", () => {
  const { service, save, other } = open()
  save('SaveInvestment', 300)
  save('SaveInvestment', 100, { sponsor_id: other })
  save('SaveInvestment', 100, { date: '2026-02-10' })
  const march = service('GetInvestmentBonusStatistics', {
    start_time: '2026-03-01',
    end_time: '',
    sponsor_ids: '',
  })
  expect(march).toMatchObject({
    Total_Investment: '400.00',
    InvestmentStatisticList: [
      { shareholder_name: '甲', investment_amount: '300.00', investment_percent: 75 },
      { shareholder_name: '乙', investment_amount: '100.00', investment_percent: 25 },
    ],
    BonusStatisticList: [],
  })
  save('SaveInvestment', 400, { category_id: 2 })
  expect(
    service('GetInvestmentBonusStatistics', { start_time: '2026-03-01' }).InvestmentStatisticList[0],
  ).toMatchObject({
    investment_percent: 0,
  })
})
