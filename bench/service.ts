import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import {
  Book,
  type RequestFields,
  type ScopeClass,
  allRights,
  openDatabase,
  sessions,
  user as users,
} from '../service/core'
import { fillBooks, signIn } from '../service/sampleData'
import { counterparty } from '../service/records/masterData/counterparties'
import { department } from '../service/records/masterData/staff'
import { tradeSides } from '../service/records/deals/tradeSides'
import { expenditure, income } from '../service/records/money/bills'
import { answer } from '../service/server'

export interface Timing {
  name: string
  /** Median of all runs, in ms. */
  median: number
  slowest: number
  /** The median should not exceed this: 50 ms, or 5 ms for a single record. */
  target: number
}

const today = '2026-03-15'
const [listTarget, recordTarget] = [50, 5]

/** Measures the service's actions on a database file with `records` bills and as many orders. */
export function benchService(records = 100_000, runs = 15): Timing[] {
  const file = join(tmpdir(), `bench-${process.pid}.db`)
  const db = openDatabase(file)
  try {
    fillBooks(db, today)
    const { user, company } = sessions.personByName(db, signIn.administrator.name, `${today} 09:00:00`)!
    const samples = new Book(db, user.book_id, company.actor)
    /** Spreads records over the last 1500 days. */
    const onDay = (n: number) => {
      const day = new Date(Date.parse(today) - (n % 1500) * 86_400_000).toISOString().slice(0, 10)
      return { day, book: new Book(db, user.book_id, { ...company.actor, now: `${day} 12:00:00` }) }
    }
    const { received, payee_id } = db.transaction(() => ({
      received: enterBills(samples, records, onDay),
      payee_id: enterOrders(samples, records, onDay),
    }))()

    const sessionOf = (id: number) => ({
      userId: `${id}`,
      encryptKey: sessions.createSession(db, id, today),
      book_id: `${user.book_id}`,
    })
    const session = sessionOf(user.id)
    const restricted = (scopeClass: ScopeClass, id: number) =>
      sessionOf(createRestrictedUser(company, user.book_id, scopeClass, id))
    const restrictedSessions = {
      customer: restricted('payee', payee_id),
      department: restricted('department', samples.first(department)!.id),
    }
    const ask = (service: string, fields: RequestFields) => {
      const reply = answer(
        db,
        service,
        { ...session, ...fields },
        { db, today, now: `${today} 12:00:00`, log: console.error },
      )
      if (reply.ReturnValue !== 'true') throw new Error(`${fields.action}: ${reply.ReturnMessage}`)
      return reply as Record<string, unknown>
    }
    const measure = (name: string, target: number, run: () => unknown): Timing => {
      const times = Array.from({ length: runs }, () => {
        const start = performance.now()
        run()
        return performance.now() - start
      }).toSorted((a, b) => a - b)
      return { name, target, median: times[Math.floor(runs / 2)]!, slowest: times.at(-1)! }
    }
    const time = (name: string, service: string, fields: RequestFields, target = listTarget) =>
      measure(name, target, () => ask(service, fields))

    const list = { action: 'GetIncomeList', pageSize: '20', pageIndex: '1' }
    const newest = samples.first(income, { audit_status: 3 })
    const { paytype_id, category_id } = received
    const bill = {
      action: 'SaveIncome',
      money: '128.5',
      income_date: today,
      paytype_id: `${paytype_id}`,
      category_id: `${category_id}`,
      detail: '门店销售',
    }
    const page = { pageSize: '20', pageIndex: '1' }
    const sales = { ...page, action: 'GetSalesList', op_type: '1' }
    const party = { payee_id: `${payee_id}` }
    const sold = samples.first(tradeSides.sales.kind, { order_status: 2, op_type: 1, is_member_order: 0 })!
    const product_data = JSON.stringify(
      sold.product_list.map(({ product_id, unit, sale_price }) => ({
        product_id,
        unit,
        sale_price,
        quantity: 1,
      })),
    )
    const { warehouse_id } = sold
    const order = {
      action: 'SaveSales',
      op_type: '1',
      date: today,
      warehouse_id: `${warehouse_id}`,
      ...party,
      product_data,
    }
    const payment = { action: 'SalesPayment', op_type: '1', amount: '1', paytype_id: bill.paytype_id }
    const deal = () => ask('StockService', { ...payment, salesId: `${ask('StockService', order).id}` })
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
      time('income list of one counterparty', 'FinanceService', {
        ...list,
        payee_id: `${received.payee_id}`,
      }),
      time('income list of those to be invoiced', 'FinanceService', { ...list, is_need_invoice: '1' }),
      time('income list by keyword', 'FinanceService', { ...list, keyword: '批发' }),
      time(
        'one income bill',
        'FinanceService',
        { action: 'GetIncomeInfo', incomeId: `${newest!.id}` },
        recordTarget,
      ),
      time('home summary', 'UserService', { action: 'GetStatisticSummary' }),
      time('payment accounts', 'CategoryService', { action: 'GetCategoryList', category_type: 'paytype' }),
      time('flow of an account', 'FinanceService', {
        action: 'GetPayTypeFinanceFlow',
        paytype_id: `${paytype_id}`,
        sort: '1',
      }),
      time('balance changes of all accounts', 'FinanceService', { action: 'GetPayTypeBalanceChange' }),
      time('recycle bin', 'FinanceService', { action: 'GetFinanceFlow', is_recycle_bin: '1' }),
      time('save an income bill', 'FinanceService', bill, recordTarget),

      time('sales list, page 1 with totals', 'StockService', sales),
      time('sales list of one counterparty', 'StockService', { ...sales, ...party }),
      time('sales list of one month', 'StockService', {
        ...sales,
        start_time: '2025-08-01',
        end_time: '2025-08-31',
      }),
      time('sales list by keyword', 'StockService', { ...sales, keyword: '复印纸' }),
      time('quotations', 'StockService', { ...sales, order_status: '0' }),
      time('one sale', 'StockService', { action: 'GetSalesInfo', salesId: `${sold.id}` }, recordTarget),
      time('save a sale', 'StockService', order, recordTarget),
      measure('a sale with its payment', listTarget, deal),
      time('goods to pick', 'StockService', { ...page, ...party, action: 'SelectProduct', op_type: '1' }),
      time('stock balance', 'StockService', { ...page, action: 'GetStockBalance' }),
      time('counterparties', 'CustomerService', { ...page, action: 'GetCustomerList' }),
      time('counterparties to pick', 'FinanceService', { ...page, action: 'GetCustomerList' }),
      time('debtors to pick', 'FinanceService', {
        ...page,
        action: 'GetCustomerList',
        add_type: 'receive_debt',
      }),
      time('debtors', 'FinanceService', { ...page, action: 'GetReceivableCustomerList' }),
      time('receivables', 'FinanceService', { ...page, action: 'GetReceivableList' }),
      time('open debts of one counterparty', 'FinanceService', {
        ...party,
        action: 'GetCancellation',
        cancellation_type: '1',
      }),
      ...Object.entries(reports).map(([name, [service, action, more]]) =>
        time(name, service, { ...page, ...allCategories, action, ...more }),
      ),
      time(
        'one counterparty',
        'CustomerService',
        { action: 'GetCustomerInfo', customerId: party.payee_id },
        recordTarget,
      ),
      ...(
        [
          ['income list', 'FinanceService', list],
          ['payment accounts', 'CategoryService', { action: 'GetCategoryList', category_type: 'paytype' }],
          ['sales list', 'StockService', sales],
          ['debtors', 'FinanceService', { ...page, action: 'GetReceivableCustomerList' }],
          ['home summary', 'UserService', { action: 'GetStatisticSummary' }],
        ] as const
      ).flatMap(([name, service, fields]) =>
        Object.entries(restrictedSessions).map(([hidden, session]) =>
          time(`${name}, one ${hidden} hidden`, service, { ...fields, ...session }),
        ),
      ),
      measure('whether a counterparty is in use', recordTarget, () =>
        samples.isInUse(counterparty, payee_id),
      ),
    ]
  } finally {
    db.close()
    for (const end of ['', '-wal', '-shm']) rmSync(file + end, { force: true })
  }
}

/** Creates a user who has all rights, but can't see the record `id` of a class of data, such as one customer. */
function createRestrictedUser(company: Book, book: number, scopeClass: ScopeClass, id: number): number {
  const classes = { [scopeClass]: { mode: 2, items: [{ data_id: id, data_name: '' }] } }
  return company.save(users, {
    user_name: `no-${scopeClass}`,
    real_name: '窄',
    rights: { [book]: allRights },
    scopes: { [book]: { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 } },
  }).id
}

const month = { start_time: '2025-08-01', end_time: '2025-08-31' }
/** Filter of the profit reports that includes all categories. */
const allCategories = {
  incometype_ids: '-1',
  expendituretype_ids: '-1',
  receivabletype_ids: '-1',
  payabletype_ids: '-1',
}
const reports: Record<string, [service: string, action: string, more?: RequestFields]> = {
  'report of a month': ['FinanceService', 'AdvanceStatistic', { ...month, stat_type: '2' }],
  'profit of a month': ['FinanceService', 'ProfitStatistic2', month],
  'profit of each project, all years': ['FinanceService', 'ProjectStatistic'],
  'turnover of a month': ['FinanceService', 'TurnoverStatistic', month],
  'debts by their age': ['FinanceService', 'GetReceivableAging'],
  'flow of money in a month': [
    'FinanceService',
    'GetFinanceFlow',
    { start_time: '2025-8', end_time: '2025-8' },
  ],
  'gross profit': ['StockService', 'SalesGrossProfit'],
  'staff by sales': ['StockService', 'EmployeeRanking'],
  'sold line by line': ['StockService', 'GetSalesProductFlow', { op_type: '1' }],
}

type OnDay = (n: number) => { day: string; book: Book }

/** Adds bills as copies of those samples that don't depend on other records. Returns one of the samples. */
function enterBills(samples: Book, count: number, onDay: OnDay) {
  const plain = (kind: typeof income) =>
    samples
      .all(kind, {
        where: { relation_type: 0, is_receivablepayable_offset: 0, paytype_id: { from: 1 }, owner_id: 0 },
      })
      .filter(({ settled_list }) => !settled_list.length)
  const [received, spent] = [plain(income), plain(expenditure)]
  for (let n = 0; n < count; n++) {
    const { day, book } = onDay(n)
    const some = n % 2 ? received : spent
    const serverOnly = { ...some[n % some.length]!, money: (n % 9000) + 0.5, date: day, department_id: 0 }
    book.create(n % 2 ? income : expenditure, {}, { serverOnly })
  }
  return received[0]!
}

/**
 * Adds completed orders, every fifth with a debt, and a tenth as many counterparties. Returns the id of one of these.
 */
function enterOrders(samples: Book, count: number, onDay: OnDay): number {
  const parties = Array.from(
    { length: Math.ceil(count / 10) },
    (_, n) => samples.save(counterparty, { customer_name: `客户${n}` }).id,
  )
  const dealt = Object.values(tradeSides).map((side) => ({
    side,
    documents: samples.all(side.kind, { where: { order_status: 2, op_type: 1, is_member_order: 0 } }),
  }))
  for (let n = 0; n < count; n++) {
    const { day, book } = onDay(n)
    const { side, documents } = dealt[n % 4 ? 0 : 1]!
    const { id: _, product_list, debt_id, ...pattern } = documents[n % documents.length]!
    const payee_id = parties[n % parties.length]!
    const serverOnly = {
      ...pattern,
      order_no: `${side.numberPrefixes[1]}${day.replaceAll('-', '')}-${n}`,
      payee_id,
      date: day,
      department_id: 0,
      product_list: product_list.map(({ id, ...line }) => ({ ...line, bill_id: 0 })) as never,
    }
    const order = book.create(side.kind, {}, { serverOnly })
    if (n % 5) continue
    const [debt] = book.replaceOwned(order, side.debts.kind, [
      { payee_id, date: day, amount: order.total_amount },
    ])
    book.patch(side.kind, order.id, { debt_id: debt!.id })
  }
  return parties[0]!
}

if (process.argv[1]?.endsWith('service.ts'))
  for (const { name, median, slowest } of benchService(Number(process.argv[2]) || undefined))
    console.log(`${name.padEnd(44)} ${median.toFixed(1).padStart(7)} ms ${slowest.toFixed(1).padStart(7)} ms`)
