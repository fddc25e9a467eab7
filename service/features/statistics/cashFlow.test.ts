import { expect, test } from 'vitest'
import { transfer } from '../../records/masterData/accounts'
import { expenditure } from '../../records/money/bills'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { investment } from '../../records/money/equity'
import { type Reply, openCompany } from '../../testing'

test('the recycle bin lists deleted records of every kind that moves money, also those without ledger postings', () => {
  const { book, ask } = openCompany()
  const bin = (fields: object = {}) => {
    const criteria = { is_recycle_bin: 1, start_time: '2026-01-01', end_time: '2026-03-14', ...fields }
    return ask('FinanceService.GetFinanceFlow', criteria).FinanceFlow.map((row: Reply) => [
      row.flow_type,
      Number(row.amount),
      row.detail,
    ])
  }
  const [cash, bank] = book.all(account, { order: 'id' }).map(({ id }) => id) as [number, number]
  const sponsor_id = book.save(category, { category_type: 'shareholder', category_name: '沈嘉言' }).id
  const stake = { money: 80, paytype_id: cash, sponsor_id, date: '2026-01-10', detail: '增资' }
  // It wasn't paid from an account.
  const spent = { money: 30, date: '2026-02-10', detail: '打印纸' }
  const moved = { amount: 5, paytype_id: cash, transfer_paytype_id: bank, date: '2026-03-01', remark: '备用' }
  const before = bin()
  book.remove(investment, book.save(investment, stake).id)
  book.remove(expenditure, book.save(expenditure, spent).id)
  book.remove(transfer, book.save(transfer, moved).id)
  expect(bin()).toEqual([
    ['转出', -5, '备用'],
    ['转入', 5, '备用'],
    ['支出', -30, '打印纸'],
    ['股东投资', 80, '增资'],
    ...before,
  ])
  expect(bin({ flow_type: 9 })).toEqual([['转入', 5, '备用']])
  expect(bin({ keyword: '打印纸' })).toEqual([['支出', -30, '打印纸']])
  expect(bin({ end_time: '2026-02-10' })).toHaveLength(2 + before.length)
})
