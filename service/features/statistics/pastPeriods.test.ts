import { expect, test } from 'vitest'
import { Book } from '../../core'
import { account } from '../../records/masterData/accounts'
import { counterparty } from '../../records/masterData/counterparties'
import { employee } from '../../records/masterData/staff'
import { prepayable, prereceivable } from '../../records/money/advances'
import { expenditure, income } from '../../records/money/bills'
import { payable, receivable } from '../../records/money/debts'
import { loan, pettyCash } from '../../records/money/loans'
import { openCompany } from '../../testing'

const february = { start_time: '2026-02-01', end_time: '2026-02-28' }
const untilFebruary = { end_time: '2026-02-28' }
const enteredInFebruary = { start_time1: '2026-02-01', end_time1: '2026-02-28' }

// In January 100 is owed, lent or paid in advance. 30 of it is settled in February, and 20 in March.
test.each([
  ['DebtStatistic2', { debt_type: 1, ...untilFebruary }, 'TotalSum_UnReceive'],
  ['DebtStatistic2', { debt_type: 2, ...untilFebruary }, 'TotalSum_UnPay'],
  ['AdvanceStatistic', { stat_type: 1, ...untilFebruary }, 'Total_Receivable'],
  ['GetPreReceivableList', untilFebruary, 'total_prereceivable_balance'],
  ['GetPreReceivableList', february, 'total_prereceivable_balance'],
  ['GetPreReceivableList', enteredInFebruary, 'total_prereceivable_balance'],
  ['GetPrePayableList', february, 'total_prepayable_balance'],
  ['GetLoanList', { loan_type: 1, ...untilFebruary }, 'total_torepaid_amount'],
  ['GetLoanList', { loan_type: 1, ...february }, 'total_torepaid_amount'],
  ['GetLoanList', { loan_type: 1, time_type: 2, ...february }, 'total_torepaid_amount'],
  ['GetLoanList', { loan_type: 2, ...february }, 'total_torepaid_amount'],
  ['GetPayTypeList', untilFebruary, 'total_prereceivable_amount'],
])(
  '%s %o: the balance includes what was before the period, and nothing after it',
  (action, fields, field) => {
    const { db, ask, book } = openCompany()
    const paytype_id = book.save(account, { paytype_name: '备用户' }).id
    const payee_id = book.first(counterparty)!.id
    const employee_id = book.first(employee)!.id
    const on = (date: string) => {
      const then = new Book(db, book.id, { ...book.actor, now: `${date} 09:00:00` })
      return { then, common: { date, payee_id, employee_id, paytype_id } }
    }
    const read = () => Number(ask(`FinanceService.${action}`, fields)[field])
    const before = read()

    const { then, common } = on('2026-01-10')
    const debts = [receivable, payable].map((kind) => then.save(kind, { ...common, amount: 100 }).id)
    for (const kind of [prereceivable, prepayable])
      then.save(kind, { ...common, advance_type: 1, amount: 100 })
    for (const kind of [loan, pettyCash]) then.save(kind, { ...common, category_id: 1, money: 100 })
    const settle = (date: string, money: number) => {
      const { then, common } = on(date)
      const [relation_id, payableId] = debts
      then.save(income, { ...common, money, relation_id, relation_type: 1 })
      then.save(expenditure, { ...common, money, relation_id: payableId, relation_type: 1 })
      for (const kind of [prereceivable, prepayable])
        then.save(kind, { ...common, advance_type: 1, amount: -money })
      for (const kind of [loan, pettyCash]) then.save(kind, { ...common, category_id: 2, money })
    }
    settle('2026-02-10', 30)
    const atTheEnd = read()
    settle('2026-03-10', 20)
    expect([atTheEnd - before, read() - before]).toEqual([70, 70])
  },
)
