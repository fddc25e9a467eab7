import { expect, test } from 'vitest'
import { auditSetting, balance, round } from '../../core'
import { seededRandom, runRandomSteps } from '../../core/consistency.testing'
import { type Reply, openCompany } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { billSides } from '../../records/money/bills'
import { counterparty } from '../../records/masterData/counterparties'
import { department } from '../../records/masterData/staff'

// After random operations on debts, payments, offsets and advances, some of which are rejected, all pages must show the same
// amounts, and these must match the records.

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
const closeTo = (sum: number) => expect.closeTo(sum, 4)
const total = (rows: Reply[] | undefined, field: string) =>
  (rows ?? []).reduce((sum, row) => sum + Number(row[field]), 0)

/** Two counterparties that are both customers and suppliers. Records of one department need approval. */
function openDeals(seed: number) {
  const { upTo: randomInt, one: pick } = seededRandom(seed)
  const { ask: send, book } = openCompany()
  const ask = (action: string, fields: object = {}): Reply => send(`FinanceService.${action}`, fields)
  const infoOf = (name: string, id: number): Reply =>
    ask(`Get${name}Info`, { [keyOf(name)]: id })[`${name}Info`]
  const counterparties = book.all(counterparty, { limit: 2 }).map(({ id }) => id)
  const accounts = book.all(account, { limit: 2 }).map(({ id }) => id)
  const findCategoryId = (category_type: string) => book.first(category, { category_type })!.id
  const approvedDepartment = book.save(department, { department_name: '审核部' }).id
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  for (const workflow_type of [1, 2, 16, 17, 71, 81])
    book.save(auditSetting, {
      workflow_type,
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: [{ item_id: approvedDepartment, user_list }],
    })

  /** What was created, as kind and id: [Receivable, 17], [Income, 18] … */
  const createdIds: Record<string, number[]> = {}
  const create = (name: string, action: string, fields: object) => {
    const { id } = ask(action, fields)
    const ids = (createdIds[name] ??= [])
    if (!ids.includes(id)) ids.push(id)
    return id as number
  }
  /** Debts below 0. */
  const credits: Record<string, number[]> = { receivable: [], payable: [] }
  /** Picks one of them at random, or one of the last few. */
  const pickId = (name: string, last = 0) => pick((createdIds[name] ?? []).slice(-last)) ?? 0
  const randomAmount = (maximum = 100) => randomInt(Math.round(maximum * 100) + 1) / 100
  const randomDate = () => `2026-03-${10 + randomInt(9)}`
  const commonFields = (payee_id = pick(counterparties)) => {
    const date = randomDate()
    return {
      payee_id,
      date,
      income_date: date,
      expenditure_date: date,
      paytype_id: pick(accounts),
      department_id: pick([0, 0, 0, approvedDepartment]),
    }
  }
  const category_id = ({ bill }: Side) => findCategoryId(`${bill.toLowerCase()}type`)

  /** Selects random open debts of a counterparty like a user would, sometimes with more than the open amount. */
  function selectDebts({ code }: Side, payee_id: number, maximum = Infinity) {
    const open: Reply[] = ask('GetCancellation', { cancellation_type: code, payee_id }).cancellation_list
    let openAmount = maximum
    const amounts = open.map(({ amount_balance }) => {
      const amount = Math.min(
        pick([0, Math.max(amount_balance, 0), randomAmount(Math.max(amount_balance, 0))]),
        openAmount,
      )
      openAmount = round(openAmount - amount)
      return randomInt(40) ? amount : amount + 1
    })
    const sum = round(amounts.reduce((all, each) => all + each, 0))
    return { cancellation_ids: open.map(({ id }) => id).join(), cancellation_amount: amounts.join(), sum }
  }

  const steps = {
    owe(side: Side) {
      const amount = pick([1, 1, 1, -1]) * (1 + randomAmount())
      const fields = { ...commonFields(), amount, category_id: findCategoryId(`${side.name}type`) }
      const id = create(side.debt, `Save${side.debt}`, fields)
      if (amount < 0) credits[side.name]!.push(id)
    },
    changeDebt(side: Side) {
      const changes = pick([{ amount: randomAmount() }, { payee_id: pick(counterparties) }, { remark: '改' }])
      create(side.debt, `Save${side.debt}`, { [keyOf(side.debt)]: pickId(side.debt), ...changes })
    },
    pay(side: Side) {
      const fields = commonFields()
      const { sum, ...settledFields } = selectDebts(side, fields.payee_id)
      const charge_amount = pick([0, 0, 0.5])
      const amounts = { money: sum, amount: sum, charge_amount }
      create(side.bill, side.pay, { ...fields, ...settledFields, ...amounts, category_id: category_id(side) })
    },
    addBill(side: Side) {
      create(side.bill, `Save${side.bill}`, {
        ...commonFields(),
        money: 1 + randomAmount(),
        category_id: category_id(side),
        is_receivablepayable_offset: randomInt(2),
      })
    },
    /** A bill made from a debt. It may write off the rest. */
    convert(side: Side) {
      const debt = infoOf(side.debt, pickId(side.debt))
      const sum = Number(debt.amount_balance)
      const bad_amount = sum > 0 && randomInt(2) ? randomAmount(sum) : 0
      create(side.bill, `Save${side.bill}`, {
        ...commonFields(debt.payee_id),
        money: bad_amount ? sum : pick([sum, round(sum / 2)]),
        bad_amount,
        category_id: category_id(side),
        relation_id: debt.id,
        relation_type: 1,
      })
    },
    settleByBill(side: Side) {
      const id = pickId(side.bill)
      const bill = infoOf(side.bill, id)
      const { sum: _, ...settledFields } = selectDebts(side, bill.payee_id, Number(bill.cancellation_amount))
      ask(side.payBy, { [`${side.bill.toLowerCase()}_id`]: id, ...settledFields })
    },
    changeBill(side: Side) {
      const changes = pick([
        { money: randomAmount() },
        { payee_id: pick(counterparties) },
        { paytype_id: pick(accounts) },
      ])
      create(side.bill, `Save${side.bill}`, { [keyOf(side.bill)]: pickId(side.bill), ...changes })
    },
    writeOff(side: Side) {
      const fields = commonFields()
      const { sum: amount, ...settledFields } = selectDebts(side, fields.payee_id, 20)
      create('AccountBad', 'SaveAccountBad', { ...fields, ...settledFields, amount, bad_type: side.code })
    },
    removeWriteOff: () => ask('DeleteAccountBad', { badId: pickId('AccountBad') }),
    offsetCredit(side: Side) {
      const data_id = pick(credits[side.name]!)
      const request = { data_id, cancellation_type: side.code }
      const credit = infoOf(side.debt, data_id)
      const { sum: _, ...settledFields } = selectDebts(side, credit.payee_id, -credit.amount_balance)
      ask('MinusHGCancellation', { ...request, ...settledFields })
    },
    releaseCredit: (side: Side) =>
      ask('MinusHGRevoke', { data_id: pick(credits[side.name]!), cancellation_type: side.code }),
    advance(side: Side) {
      const { advance, add_types } = side
      const add_type = pick([add_types[0], ...add_types])
      create(add_type.endsWith('consume') ? side.bill : advance, `Save${advance}`, {
        ...commonFields(),
        add_type,
        amount: 1 + randomAmount(add_type === add_types[0] ? 200 : 30),
        category_id: category_id(side),
      })
    },
    payByAdvance(side: Side) {
      const fields = commonFields()
      const { sum: amount, ...settledFields } = selectDebts(side, fields.payee_id, 50)
      create(side.bill, side.offset, { ...fields, ...settledFields, amount, category_id: category_id(side) })
    },
    offsetAdvances: () =>
      create('PreReceivable', 'PreReceivable_HG_PrePayable', {
        ...commonFields(),
        amount: 1 + randomAmount(20),
      }),
    offsetDebts() {
      const fields = commonFields()
      const maximum = pick([2, 5, 40])
      const [expectedBalances, owing] = sides.map((side) => selectDebts(side, fields.payee_id, maximum))
      create('Income', 'Receivable_HG_Payable', {
        ...fields,
        ...expectedBalances,
        amount: expectedBalances!.sum,
        cancellation_ids2: owing!.cancellation_ids,
        cancellation_amount2: owing!.cancellation_amount,
        income_category_id: findCategoryId('incometype'),
        expenditure_category_id: findCategoryId('expendituretype'),
      })
    },
    /** Approves, rejects or reopens a record. */
    decide({ debt, bill, advance }: Side) {
      const name = pick([debt, bill, advance])
      const record = { [keyOf(name)]: pickId(name, 4) }
      if (randomInt(3)) ask(`Audit${name}`, { ...record, auditType: pick([1, 1, 2]) })
      else if (name !== advance) ask(`${name}ChangeStatus`, record)
    },
    /** Editing a deleted record restores it. */
    remove({ debt, bill, advance }: Side) {
      const name = pick([debt, bill, bill, advance])
      ask(`Delete${name}`, { [keyOf(name)]: pickId(name) })
    },
  }
  const { owe, pay, decide } = steps
  const step = () => pick([owe, owe, owe, owe, pay, decide, ...Object.values(steps)])(pick(sides))

  /** Adding a remark to an approved bill changes no balance. */
  function remark({ bill }: Side, id: number) {
    const { kind } = billSides[bill === 'Income' ? 'income' : 'expenditure']
    const record = book.find(kind, id)
    if (record?.audit_status !== 3 || record.owner_id || record.department_id === approvedDepartment) return
    const postings = () =>
      book.query('select * from effects where record = @id order by ledger, item, flow', { id })
    const postingsBefore = postings()
    ask(`Save${bill}`, { [keyOf(bill)]: id, detail: '补记' })
    expect(postings(), `${bill} ${id}`).toEqual(postingsBefore)
  }

  /** Compares the amounts that different pages show. */
  function check() {
    for (const side of sides) {
      const { name, debt, bill, code, settled } = side
      const rows: Reply[] = ask(`Get${debt}List`, { pageSize: 999 })[`${debt}List`]
      const expectedBalances = new Map(counterparties.map((party) => [party, 0]))
      const paymentsById = new Map<number, number>()
      for (const { id, audit_status, payee_id } of rows) {
        const info = infoOf(debt, id)
        const [amount, openAmount] = [Number(info.amount), Number(info.amount_balance)]
        const bills: Reply[] = info[`${bill.toLowerCase()}_list`] ?? []
        const settlingBills = bills.filter(({ is_pending }) => !is_pending)
        const randomAmount = total(settlingBills, 'amount')
        paymentsById.set(id, randomAmount)
        const paid = randomAmount + total(info.bad_list, 'amount')
        const credits = Math.sign(amount) * total(info[`hg_${name}_list`], 'hg_amount')
        const label = `${name} ${id}`
        expect(openAmount, label).toEqual(closeTo(amount - paid - credits))
        expect(openAmount * amount, label).toBeGreaterThanOrEqual(0)
        expect(Math.abs(openAmount), label).toBeLessThanOrEqual(Math.abs(amount))
        expect(info.status, label).toBe(openAmount ? 1 : 2)
        if (audit_status === 3) expectedBalances.set(payee_id, expectedBalances.get(payee_id)! + openAmount)
        else expect(paid + credits, label).toBe(0)
      }
      for (const id of (createdIds[bill] ?? []).slice(-8)) remark(side, id)
      const balances: Reply[] = ask(`Get${debt}CustomerList`).CustomerList
      for (const [payee_id, sum] of expectedBalances) {
        const label = `${name}s of ${payee_id}`
        const ledger = ask(`Get${debt}List`, { payee_id })
        const { total_bad_amount, ...statement } = ask(`Get${debt}Detail`, { payee_id, pageSize: 999 })
        for (const { id, received_amount, paid_amount = received_amount } of statement[`${debt}Detail`])
          expect(Number(paid_amount), `${name} ${id}`).toEqual(closeTo(paymentsById.get(id)!))
        const open = ask('GetCancellation', { payee_id, cancellation_type: code }).cancellation_list
        const listedBalance = balances.find((row) => row.payee_id === payee_id)?.final_balance ?? 0
        const sums = [balance(book, name, { party: payee_id }).amount, ledger.balance_amount, listedBalance]
        expect([...sums.map(Number), total(open, 'amount_balance')], label).toEqual(
          Array(4).fill(closeTo(sum)),
        )
        expect(Number(ledger.total_amount), label).toEqual(
          closeTo(sum + Number(ledger[settled]) + Number(total_bad_amount)),
        )
      }
    }
  }
  return { book, step, check }
}

test.each([1, 2, 3])(
  'all pages show consistent amounts for debts after random operations (seed %i)',
  (seed) => runRandomSteps(openDeals(seed)),
)
