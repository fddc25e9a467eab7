import { expect, test } from 'vitest'
import { auditSetting, balance, round } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/basics/accounts'
import { category } from '../../records/basics/categories'
import { billSides } from '../../records/money/bills'
import { counterparty } from '../../records/basics/counterparties'
import { department } from '../../records/basics/staff'

// Whatever becomes of debts, of what settles them and of advances, in whatever order, and however much of it is refused:
// what each page tells of them is the same, and follows from the records alone.

const sides = [
  {
    name: 'receivable',
    code: 1,
    debt: 'Receivable',
    bill: 'Income',
    pay: 'ReceiveDebt',
    payBy: 'ReceiveDebtByIncome',
    advance: 'PreReceivable',
    add_types: ['pre_receive', 'refund_pre_receive', 'refund_pre_receive_consume'],
    offset: 'PreReceivable_HG_Receivable',
    settled: 'receivalbed_amount',
  },
  {
    name: 'payable',
    code: 2,
    debt: 'Payable',
    bill: 'Expenditure',
    pay: 'PayDebt',
    payBy: 'PayDebtByExpenditure',
    advance: 'PrePayable',
    add_types: ['pre_pay', 'refund_pre_pay', 'refund_pre_pay_consume'],
    offset: 'PrePayable_HG_Payable',
    settled: 'pabled_amount',
  },
] as const
type Side = (typeof sides)[number]

const keyOf = (name: string) => `${name[0]!.toLowerCase()}${name.slice(1)}Id`
const near = (sum: number) => expect.closeTo(sum, 4)
const total = (rows: Reply[] | undefined, field: string) =>
  (rows ?? []).reduce((sum, row) => sum + Number(row[field]), 0)

/** Two partners with whom the company deals both ways; what a certain department enters needs approval. */
function openDeals(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const { ask: send, book } = openCompany()
  const ask = (action: string, fields: object = {}): Reply => send(`FinanceService.${action}`, fields)
  const infoOf = (name: string, id: number): Reply =>
    ask(`Get${name}Info`, { [keyOf(name)]: id })[`${name}Info`]
  const parties = book.all(counterparty, { limit: 2 }).map(({ id }) => id)
  const accounts = book.all(account, { limit: 2 }).map(({ id }) => id)
  const filed = (category_type: string) => book.first(category, { category_type })!.id
  const approved = book.save(department, { department_name: '审核部' }).id
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  for (const workflow_type of [1, 2, 16, 17, 71, 81])
    book.save(auditSetting, {
      workflow_type,
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: [{ item_id: approved, user_list }],
    })

  /** What was made, by kind: [Receivable, 17], [Income, 18] … */
  const made: Record<string, number[]> = {}
  const make = (name: string, action: string, fields: object) => {
    const { id } = ask(action, fields)
    const ids = (made[name] ??= [])
    if (!ids.includes(id)) ids.push(id)
    return id as number
  }
  /** Debts below 0. */
  const credits: Record<string, number[]> = { receivable: [], payable: [] }
  /** One of them, or of the last so many. */
  const any = (name: string, last = 0) => one((made[name] ?? []).slice(-last)) ?? 0
  const money = (most = 100) => upTo(Math.round(most * 100) + 1) / 100
  const day = () => `2026-03-${10 + upTo(9)}`
  const common = (payee_id = one(parties)) => {
    const date = day()
    return {
      payee_id,
      date,
      income_date: date,
      expenditure_date: date,
      paytype_id: one(accounts),
      department_id: one([0, 0, 0, approved]),
    }
  }
  const category_id = ({ bill }: Side) => filed(`${bill.toLowerCase()}type`)

  /** Some of what is open with a counterparty, as its user would choose it; now and then more than there is. */
  function choose({ code }: Side, payee_id: number, most = Infinity) {
    const open: Reply[] = ask('GetCancellation', { cancellation_type: code, payee_id }).cancellation_list
    let left = most
    const amounts = open.map(({ amount_balance }) => {
      const amount = Math.min(one([0, Math.max(amount_balance, 0), money(Math.max(amount_balance, 0))]), left)
      left = round(left - amount)
      return upTo(40) ? amount : amount + 1
    })
    const sum = round(amounts.reduce((all, each) => all + each, 0))
    return { cancellation_ids: open.map(({ id }) => id).join(), cancellation_amount: amounts.join(), sum }
  }

  const steps = {
    owe(side: Side) {
      const amount = one([1, 1, 1, -1]) * (1 + money())
      const fields = { ...common(), amount, category_id: filed(`${side.name}type`) }
      const id = make(side.debt, `Save${side.debt}`, fields)
      if (amount < 0) credits[side.name]!.push(id)
    },
    changeDebt(side: Side) {
      const changes = one([{ amount: money() }, { payee_id: one(parties) }, { remark: '改' }])
      make(side.debt, `Save${side.debt}`, { [keyOf(side.debt)]: any(side.debt), ...changes })
    },
    pay(side: Side) {
      const fields = common()
      const { sum, ...chosen } = choose(side, fields.payee_id)
      const charge_amount = one([0, 0, 0.5])
      const amounts = { money: sum, amount: sum, charge_amount }
      make(side.bill, side.pay, { ...fields, ...chosen, ...amounts, category_id: category_id(side) })
    },
    enterBill(side: Side) {
      make(side.bill, `Save${side.bill}`, {
        ...common(),
        money: 1 + money(),
        category_id: category_id(side),
        is_receivablepayable_offset: upTo(2),
      })
    },
    /** A bill that is made from a debt, and may write off the rest of it. */
    convert(side: Side) {
      const debt = infoOf(side.debt, any(side.debt))
      const sum = Number(debt.amount_balance)
      const bad_amount = sum > 0 && upTo(2) ? money(sum) : 0
      make(side.bill, `Save${side.bill}`, {
        ...common(debt.payee_id),
        money: bad_amount ? sum : one([sum, round(sum / 2)]),
        bad_amount,
        category_id: category_id(side),
        relation_id: debt.id,
        relation_type: 1,
      })
    },
    settleByBill(side: Side) {
      const id = any(side.bill)
      const bill = infoOf(side.bill, id)
      const { sum: _, ...chosen } = choose(side, bill.payee_id, Number(bill.cancellation_amount))
      ask(side.payBy, { [`${side.bill.toLowerCase()}_id`]: id, ...chosen })
    },
    changeBill(side: Side) {
      const changes = one([{ money: money() }, { payee_id: one(parties) }, { paytype_id: one(accounts) }])
      make(side.bill, `Save${side.bill}`, { [keyOf(side.bill)]: any(side.bill), ...changes })
    },
    writeOff(side: Side) {
      const fields = common()
      const { sum: amount, ...chosen } = choose(side, fields.payee_id, 20)
      make('AccountBad', 'SaveAccountBad', { ...fields, ...chosen, amount, bad_type: side.code })
    },
    removeWriteOff: () => ask('DeleteAccountBad', { badId: any('AccountBad') }),
    setOffCredit(side: Side) {
      const data_id = one(credits[side.name]!)
      const request = { data_id, cancellation_type: side.code }
      const credit = infoOf(side.debt, data_id)
      const { sum: _, ...chosen } = choose(side, credit.payee_id, -credit.amount_balance)
      ask('MinusHGCancellation', { ...request, ...chosen })
    },
    releaseCredit: (side: Side) =>
      ask('MinusHGRevoke', { data_id: one(credits[side.name]!), cancellation_type: side.code }),
    advance(side: Side) {
      const { advance, add_types } = side
      const add_type = one([add_types[0], ...add_types])
      make(add_type.endsWith('consume') ? side.bill : advance, `Save${advance}`, {
        ...common(),
        add_type,
        amount: 1 + money(add_type === add_types[0] ? 200 : 30),
        category_id: category_id(side),
      })
    },
    payByAdvance(side: Side) {
      const fields = common()
      const { sum: amount, ...chosen } = choose(side, fields.payee_id, 50)
      make(side.bill, side.offset, { ...fields, ...chosen, amount, category_id: category_id(side) })
    },
    offsetAdvances: () =>
      make('PreReceivable', 'PreReceivable_HG_PrePayable', { ...common(), amount: 1 + money(20) }),
    offsetDebts() {
      const fields = common()
      const most = one([2, 5, 40])
      const [owed, owing] = sides.map((side) => choose(side, fields.payee_id, most))
      make('Income', 'Receivable_HG_Payable', {
        ...fields,
        ...owed,
        amount: owed!.sum,
        cancellation_ids2: owing!.cancellation_ids,
        cancellation_amount2: owing!.cancellation_amount,
        income_category_id: filed('incometype'),
        expenditure_category_id: filed('expendituretype'),
      })
    },
    /** Passed, rejected, or put back to approval. */
    decide({ debt, bill, advance }: Side) {
      const name = one([debt, bill, advance])
      const record = { [keyOf(name)]: any(name, 4) }
      if (upTo(3)) ask(`Audit${name}`, { ...record, auditType: one([1, 1, 2]) })
      else if (name !== advance) ask(`${name}ChangeStatus`, record)
    },
    /** What lies in the recycle bin comes back with a change. */
    remove({ debt, bill, advance }: Side) {
      const name = one([debt, bill, bill, advance])
      ask(`Delete${name}`, { [keyOf(name)]: any(name) })
    },
  }
  const { owe, pay, decide } = steps
  const step = () => one([owe, owe, owe, owe, pay, decide, ...Object.values(steps)])(one(sides))

  /** Whatever is owed by now, a bill that stands moves nothing when somebody only adds a word to it. */
  function remark({ bill }: Side, id: number) {
    const { kind } = billSides[bill === 'Income' ? 'income' : 'expenditure']
    const found = book.find(kind, id)
    if (found?.audit_status !== 3 || found.owner_id || found.department_id === approved) return
    const moved = () =>
      book.query('select * from effects where record = @id order by ledger, item, flow', { id })
    const before = moved()
    ask(`Save${bill}`, { [keyOf(bill)]: id, detail: '补记' })
    expect(moved(), `${bill} ${id}`).toEqual(before)
  }

  /** Holds what the pages tell of debts against each other. */
  function check() {
    for (const side of sides) {
      const { name, debt, bill, code, settled } = side
      const rows: Reply[] = ask(`Get${debt}List`, { pageSize: 999 })[`${debt}List`]
      const owed = new Map(parties.map((party) => [party, 0]))
      const received = new Map<number, number>()
      for (const { id, audit_status, payee_id } of rows) {
        const info = infoOf(debt, id)
        const [amount, left] = [Number(info.amount), Number(info.amount_balance)]
        const money = total(info[`${bill.toLowerCase()}_list`], 'amount')
        received.set(id, money)
        const paid = money + total(info.bad_list, 'amount')
        const credits = Math.sign(amount) * total(info[`hg_${name}_list`], 'hg_amount')
        const of = `${name} ${id}`
        expect(left, of).toEqual(near(amount - paid - credits))
        expect(left * amount, of).toBeGreaterThanOrEqual(0)
        expect(Math.abs(left), of).toBeLessThanOrEqual(Math.abs(amount))
        expect(info.status, of).toBe(left ? 1 : 2)
        if (audit_status === 3) owed.set(payee_id, owed.get(payee_id)! + left)
        else expect(paid + credits, of).toBe(0)
      }
      for (const id of (made[bill] ?? []).slice(-8)) remark(side, id)
      const balances: Reply[] = ask(`Get${debt}CustomerList`).CustomerList
      for (const [payee_id, sum] of owed) {
        const of = `${name}s of ${payee_id}`
        const ledger = ask(`Get${debt}List`, { payee_id })
        const { total_bad_amount, ...statement } = ask(`Get${debt}Detail`, { payee_id, pageSize: 999 })
        for (const { id, received_amount, paid_amount = received_amount } of statement[`${debt}Detail`])
          expect(Number(paid_amount), `${name} ${id}`).toEqual(near(received.get(id)!))
        const open = ask('GetCancellation', { payee_id, cancellation_type: code }).cancellation_list
        const shown = balances.find((row) => row.payee_id === payee_id)?.final_balance ?? 0
        const sums = [balance(book, name, { party: payee_id }).amount, ledger.balance_amount, shown]
        expect([...sums.map(Number), total(open, 'amount_balance')], of).toEqual(Array(4).fill(near(sum)))
        expect(Number(ledger.total_amount), of).toEqual(
          near(sum + Number(ledger[settled]) + Number(total_bad_amount)),
        )
      }
    }
  }
  return { book, step, check }
}

test.each([1, 2, 3])('debts and what settles them agree, whatever happened to them (%i)', (seed) =>
  runRandomSteps(openDeals(seed)),
)
