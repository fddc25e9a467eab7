import { expect, test } from 'vitest'
import type { Actions, Context } from '../../actions'
import {
  Book,
  type RequestFields,
  balance,
  int,
  date,
  rightsFor,
  defineKind,
  money,
  openDatabase,
  text,
  user,
  formatAmount,
} from '../../core'
import { openCompany } from '../../testing'
import { FinanceService } from './accountMovements'
import { account } from '../../records/masterData/accounts'
import { income } from '../../records/money/bills'

/** A kind of another feature that moves money, which the account pages don't know. */
const investment = defineKind(
  'test.investment',
  { amount: money, charge_amount: money, paytype_id: int, date, payee_name: text, remark: text },
  {
    moneyFlows: [5],
    effects: ({ paytype_id: item, amount, charge_amount: charge }) => [
      { ledger: 'account', item, amount, charge, flow: 5 },
    ],
  },
)

const actions: Actions = FinanceService

function open() {
  const actor = { user: { id: 1, name: '林青' }, now: '2026-03-18 09:00:00' }
  const book = new Book(openDatabase(), 7, actor)
  const ask = (action: string, fields: RequestFields): any =>
    actions[action]!(fields, { book, hasRight: () => true, requireRight: () => {} } as unknown as Context)
  const [cash, bank] = ['现金', '工商银行'].map((paytype_name, index) =>
    String(book.save(account, { paytype_name, initial_balance: 1000 * (index + 1) }).id),
  ) as [string, string]
  const between = { paytype_id: cash, transfer_paytype_id: bank, add_time: '2026-03-18' }
  const transfer = (fields: RequestFields): string =>
    `${ask('SavePayTypeTransfer', { ...between, ...fields }).id}`

  /** Returns the balances as the pages show them, after checking that all pages agree. */
  function balances() {
    const total = balance(book, 'account').amount
    return [cash, bank].map((paytype_id) => {
      const flow = ask('GetPayTypeFinanceFlow', { paytype_id })
      const [last] = ask('GetPayTypeBalanceChange', { paytype_id }).ChangeList
      const started = book.get(account, paytype_id).initial_balance
      const came = Number(flow.total_amount_income) + Number(flow.total_amount_inflow)
      const went = Number(flow.total_amount_expenditure) + Number(flow.total_amount_outflow)
      expect(started + came - went).toBeCloseTo(Number(flow.amount_balance), 5)
      const moved = flow.FinanceFlow.reduce((sum: number, row: any) => sum + Number(row.amount), 0)
      expect(moved).toBeCloseTo(Number(flow.amount_balance), 5)
      expect(last.balance).toBe(flow.amount_balance)
      expect(ask('GetPayTypeBalanceChange', {}).ChangeList[0].total_balance).toBe(formatAmount(total))
      return Number(flow.amount_balance)
    })
  }
  return { book, ask, cash, bank, transfer, balances }
}

test('all balances agree after transfers, edits, deletions and changes of the initial balance', () => {
  const { book, ask, cash, bank, transfer, balances } = open()
  const transferId = transfer({ amount: '100.10', charge_amount: '0.30' })
  expect(balances()).toEqual([899.6, 2100.1])

  transfer({ amount: '50', charge_amount: '0', transfer_id: transferId })
  expect(balances()).toEqual([950, 2050])

  book.save(investment, { amount: 10.1, charge_amount: 0.2, paytype_id: Number(cash), date: '2026-03-01' })
  const refund = book.save(income, { money: -20, paytype_id: Number(bank), date: '2026-03-02' })
  expect(balances()).toEqual([959.9, 2030])

  ask('SavePayTypeBalance', { paytype_id: cash, op_type: '1', amount: '0.1' })
  ask('SavePayTypeBalance', { paytype_id: bank, op_type: '2', amount: '30' })
  ask('DeletePayTypeTransfer', { transferId })
  book.remove(income, refund.id)
  expect(balances()).toEqual([1010, 1970])
  const { ChangeList } = ask('GetPayTypeBalanceChange', { flow_type: '11' })
  expect(ChangeList.map((row: any) => [row.paytype_name, row.op_type_cn, Number(row.amount)])).toEqual([
    ['工商银行', '减少', -30],
    ['现金', '增加', 0.1],
    ['工商银行', '增加', 2000],
    ['现金', '增加', 1000],
  ])
})

test('an account lists the newest dates first, as a bank statement, even if older bills were entered later', () => {
  const { book, ask, cash } = open()
  for (const date of ['2026-03-19', '2026-03-05'])
    book.save(investment, { amount: 10, paytype_id: Number(cash), date })
  const listedDates = (sort: string) =>
    ask('GetPayTypeFinanceFlow', { paytype_id: cash, sort }).FinanceFlow.map(({ date }: any) => date)
  const newestFirst = ['2026-03-19', '2026-03-18', '2026-03-05']
  expect(['1', '2', '3'].map(listedDates)).toEqual([newestFirst, newestFirst.toReversed(), newestFirst])
})

test('rejects invalid transfers', () => {
  const { ask, cash, bank, transfer } = open()
  expect(() => transfer({ amount: '0' })).toThrow('输入转账金额不能为0')
  expect(() => transfer({ amount: '5', charge_amount: '-1' })).toThrow('手续费不能小于0')
  expect(() => transfer({ amount: '5', paytype_id: bank })).toThrow('转出账户不能和转入账户一样')
  expect(() => transfer({ amount: '5', paytype_id: '999' })).toThrow('所选支付账户不存在')
  expect(() => transfer({ amount: '5', add_time: '' })).toThrow('请选择转账时间')

  const transferId = transfer({ amount: '5' })
  ask('DeletePayTypeTransfer', { transferId })
  expect(() => transfer({ amount: '9', transfer_id: transferId })).toThrow('已被删除')
  expect(() => ask('DeletePayTypeTransfer', { transferId })).toThrow('已被删除')
  for (const amount of ['-5', '', 'x'])
    expect(() => ask('SavePayTypeBalance', { paytype_id: cash, op_type: '1', amount })).toThrow('请输入金额')
})

test("users who can see only one account of a transfer don't see the name of the other", () => {
  const { ask, addUser, book, company } = openCompany()
  const [till, safe] = ['钱箱', '账外'].map(
    (paytype_name) => book.save(account, { paytype_name, initial_balance: 700 }).id,
  ) as [number, number]
  const transfer = (paytype_id: number, transfer_paytype_id: number, amount: number): number =>
    ask('FinanceService.SavePayTypeTransfer', {
      paytype_id,
      transfer_paytype_id,
      amount,
      charge_amount: 1,
      add_time: '2026-03-10',
    }).id
  const [out, into] = [transfer(till, safe, 30), transfer(safe, till, 5)]
  const cashier = addUser(
    rightsFor(['payment_account', 'total_flow', 'statistics_project_profit', 'statistics_advanced']),
  )
  const classes = { paytype: { mode: 1, items: [{ data_id: till, data_name: '' }] } }
  const scope = { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, cashier.id, { scopes: { [book.id]: scope } })
  const askAsCashier = (action: string, fields: object = {}) =>
    cashier.ask(`FinanceService.${action}`, fields)

  const { PayTypeTransferList } = askAsCashier('GetPayTypeTransferList')
  const { PayTypeTransferInfo } = askAsCashier('GetPayTypeTransferInfo', { transferId: into })
  const flow = askAsCashier('GetPayTypeFinanceFlow', { paytype_id: till })
  const { ChangeList, RecordCount } = askAsCashier('GetPayTypeBalanceChange')
  expect(PayTypeTransferList.map(({ id }: any) => id)).toEqual([into, out])
  expect(PayTypeTransferInfo).toMatchObject({ paytype_id: 0, paytype_name: '其他账户', amount: '5.00' })
  expect([flow.amount_balance, flow.FinanceFlow.map(({ amount }: any) => Number(amount))]).toEqual([
    '674.00',
    [700, 5, -31],
  ])
  expect(RecordCount).toBe(3)
  expect(ChangeList.map((row: any) => [row.paytype_name, row.balance, row.total_balance])).toEqual([
    ['钱箱', '674.00', '674.00'],
    ['钱箱', '669.00', '669.00'],
    ['钱箱', '700.00', '700.00'],
  ])
  // The totals match the balance and their parts.
  expect(askAsCashier('GetPayTypeList')).toMatchObject({
    total_balance: '674.00',
    total_in_amount: '705.00',
    total_transfer_in_amount: '5.00',
    total_out_amount: '31.00',
    total_transfer_out_amount: '30.00',
  })
  // The charge of a transfer from the hidden account doesn't count.
  const march = { start_time: '2026-03-01', end_time: '2026-03-31' }
  const every = { profit_statistics_mode: 1, incometype_ids: -1, expendituretype_ids: -1 }
  expect(askAsCashier('ProfitStatistic2', { ...march, ...every }).charge_amount).toBe('1.00')
  expect(askAsCashier('AdvanceStatistic', { ...march, stat_type: 1 }).TransferChargeAmount).toBe('1.00')
  const all = JSON.stringify([PayTypeTransferList, PayTypeTransferInfo, flow, ChangeList])
  expect([all.includes('账外'), all.includes(`${safe}`)]).toEqual([false, false])

  const refused = '该转账涉及您无权查看的账户'
  for (const id of [out, into]) {
    expect(() => askAsCashier('SavePayTypeTransfer', { transfer_id: id, remark: '改' })).toThrow(refused)
    expect(() => askAsCashier('DeletePayTypeTransfer', { transferId: id })).toThrow(refused)
  }
})
