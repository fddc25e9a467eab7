import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Book, type Request, openBooks, sessions } from '../service/books'
import { fillBooks, signIn } from '../service/company'
import { expenditure, income } from '../service/records/money/bills'
import { answer } from '../service/server'

export interface Timing {
  what: string
  /** Milliseconds: the middle one of the runs, and the slowest. */
  median: number
  slowest: number
}

const today = '2026-03-15'

/** Times the service's actions, as a request runs them, on a file with so many bills. */
export function benchService(bills = 100_000, runs = 15): Timing[] {
  const file = join(tmpdir(), `bench-${process.pid}.db`)
  const db = openBooks(file)
  try {
    fillBooks(db, today)
    const { user, company } = sessions.personByName(db, signIn.administrator.name, `${today} 09:00:00`)!
    const samples = new Book(db, user.book_id, company.actor)
    /** Bills that settle nothing and come from nothing: their copies stand as well. */
    const plain = (kind: typeof income) =>
      samples
        .all(kind, {
          where: { relation_type: 0, is_receivablepayable_offset: 0, paytype_id: { from: 1 } },
        })
        .filter(({ settled_list }) => !settled_list.length)
    const [received, spent] = [plain(income), plain(expenditure)]
    db.transaction(() => {
      for (let n = 0; n < bills; n++) {
        const day = new Date(Date.parse(today) - (n % 1500) * 86_400_000).toISOString().slice(0, 10)
        const book = new Book(db, user.book_id, { ...company.actor, now: `${day} 12:00:00` })
        const kind = n % 2 ? income : expenditure
        const pattern = (n % 2 ? received : spent)[n % 97]!
        book.save(kind, { ...pattern, money: (n % 9000) + 0.5, date: day, department_id: 0 })
      }
    })()

    const encryptKey = sessions.openSession(db, user.id, today)
    const session = { userId: `${user.id}`, encryptKey, book_id: `${user.book_id}` }
    const ask = (service: string, fields: Request) => {
      const reply = answer(
        db,
        service,
        { ...session, ...fields },
        { db, today, now: `${today} 12:00:00`, log: console.error },
      )
      if (reply.ReturnValue !== 'true') throw new Error(`${fields.action}: ${reply.ReturnMessage}`)
    }
    const time = (what: string, service: string, fields: Request): Timing => {
      const times = Array.from({ length: runs }, () => {
        const start = performance.now()
        ask(service, fields)
        return performance.now() - start
      }).toSorted((a, b) => a - b)
      return { what, median: times[Math.floor(runs / 2)]!, slowest: times.at(-1)! }
    }

    const list = { action: 'GetIncomeList', pageSize: '20', pageIndex: '1' }
    const newest = samples.first(income, { audit_status: 3 })
    const { paytype_id, category_id, payee_id } = received[0]!
    const bill = {
      action: 'SaveIncome',
      money: '128.5',
      income_date: today,
      paytype_id: `${paytype_id}`,
      category_id: `${category_id}`,
      detail: '门店销售',
    }
    return [
      time('income list, page 1 with totals', 'FinanceService', list),
      time('income list, page 500', 'FinanceService', { ...list, pageIndex: '500' }),
      time('income list by entry time', 'FinanceService', { ...list, sort_order: '1' }),
      time('income list by update time', 'FinanceService', { ...list, sort_order: '3' }),
      time('income list of one account and category', 'FinanceService', {
        ...list,
        paytype_id: `${paytype_id}`,
        category_id: `${category_id}`,
      }),
      time('income list of one counterparty', 'FinanceService', { ...list, payee_id: `${payee_id}` }),
      time('income list of those to be invoiced', 'FinanceService', { ...list, is_need_invoice: '1' }),
      time('income list by keyword', 'FinanceService', { ...list, keyword: '批发' }),
      time('one income bill', 'FinanceService', { action: 'GetIncomeInfo', incomeId: `${newest!.id}` }),
      time('home summary', 'UserService', { action: 'GetStatisticSummary' }),
      time('payment accounts', 'CategoryService', { action: 'GetCategoryList', category_type: 'paytype' }),
      time('flow of an account', 'FinanceService', {
        action: 'GetPayTypeFinanceFlow',
        paytype_id: `${paytype_id}`,
        sort: '1',
      }),
      time('balance changes of all accounts', 'FinanceService', { action: 'GetPayTypeBalanceChange' }),
      time('recycle bin', 'FinanceService', { action: 'GetFinanceFlow', is_recycle_bin: '1' }),
      time('save an income bill', 'FinanceService', bill),
    ]
  } finally {
    db.close()
    for (const end of ['', '-wal', '-shm']) rmSync(file + end, { force: true })
  }
}

if (process.argv[1]?.endsWith('service.ts'))
  for (const { what, median, slowest } of benchService())
    console.log(`${what.padEnd(44)} ${median.toFixed(1).padStart(7)} ms ${slowest.toFixed(1).padStart(7)} ms`)
