import { type Actions, type Context, signedInAction, actionWithRight, addOrEditRight } from '../../actions'
import {
  type Book,
  type Kind,
  type RequestFields,
  allowedActions,
  maskedAmount,
  jsonPath,
  refuse,
  sessions,
  parsePage,
  formatAmount,
} from '../../core'
import { dueDateOf } from '../../records/basics/dueDate'
import { prepayable, prereceivable } from '../../records/money/advances'
import { expenditure, income } from '../../records/money/bills'
import { category } from '../../records/basics/categories'
import { type Counterparty, counterparty, subUnit } from '../../records/basics/counterparties'
import { awaitedBalance, holders, maySee, openBalance } from '../../records/money/openBalances'
import { qrCode } from '../../records/basics/qrCode'

/** Where a counterparty signs in by itself. */
const portal = 'https://portal.orvenla.example/login'

/**
 * One page of counterparties. The stopped ones are for a request that asks for them; but whoever holds something that is
 * to be taken back is found in any case, and first where the user may know it.
 */
function list(
  fields: RequestFields,
  { book }: Context,
  holds?: (party: number) => boolean,
  { first = true } = {},
) {
  // A picker that has not heard of the book's tags yet names the one that it wants.
  const { customer_type, default_customer_type: category_name } = fields
  const tag = category_name && book.first(category, { category_type: 'customertype', category_name })
  const query = {
    where: {
      customer_type: customer_type || (tag ? tag.id : undefined),
      category_id: fields.category_id,
      status: fields.status === '2' ? 2 : { to: 1 },
    },
    keyword: fields.keyword,
    order: 'sort_id' as const,
  }
  if (!holds) {
    const { rows, count } = book.list(counterparty, { ...query, page: fields })
    return { rows: rows.map(withTags(book)), count }
  }
  const all = book.ids(counterparty, query)
  const stopped = book.ids(counterparty, { ...query, where: { ...query.where, status: 2 } })
  const others = fields.status === '2' ? [] : stopped.filter(holds)
  const ordered = first
    ? [...all.filter(holds), ...others, ...all.filter((id) => !holds(id))]
    : [...all, ...others]
  const { size, offset } = parsePage(fields)
  const rows = ordered.slice(offset, offset + size).map((id) => book.get(counterparty, id))
  return { rows: rows.map(withTags(book)), count: ordered.length }
}

/** Names a counterparty's tag and group as they are called now. */
function withTags(book: Book) {
  const types = ['customertype', 'customergroup']
  const names = new Map(
    book.all(category, { where: { category_type: types } }).map((each) => [each.id, each.category_name]),
  )
  return (party: Counterparty): Counterparty => ({
    ...party,
    customer_type_name: names.get(party.customer_type) ?? party.customer_type_name,
    category_name: names.get(party.category_id) ?? party.category_name,
  })
}

/** Those of these counterparties that have sub-units. */
const divided = (book: Book, parties: number[]) =>
  new Set(book.all(subUnit, { where: { payee_id: parties } }).map(({ payee_id }) => payee_id))

const inList = ({ id, customer_name, customer_type_name, category_name, sort_id }: Counterparty) => ({
  id,
  customer_name,
  customer_type_name,
  category_name,
  sort_id,
})

export const FinanceService = {
  /** The counterparties, each with its balance of the kind that `add_type` names. */
  GetCustomerList: signedInAction((fields, context) => {
    const { book } = context
    const sees = maySee(context, fields.add_type)
    const { rows, count } = list(fields, context, holders(context, fields.add_type), { first: sees })
    const ids = rows.map(({ id }) => id)
    const awaited = sees ? awaitedBalance(book, fields.add_type, ids) : new Map<number, number>()
    const inParts = divided(book, ids)
    return {
      RecordCount: count,
      CustomerList: rows.map((party) => ({
        ...inList(party),
        balance: sees ? formatAmount(openBalance(book, fields.add_type, party.id)) : '',
        balance_toaudit: formatAmount(awaited.get(party.id) ?? 0),
        have_payee_project: inParts.has(party.id) ? 1 : 0,
      })),
    }
  }),

  /** When a bill of this day falls due. */
  GetAccountPeriod: signedInAction(({ account_period_type, payee_id, date = '' }, { book }) => {
    const side = account_period_type === '2' ? 'payable' : 'receivable'
    return { account_period: dueDateOf(book.get(counterparty, payee_id), side, date) }
  }),
} satisfies Actions

export const CustomerService = {
  GetCustomerList: signedInAction((fields, context) => {
    context.requireRight('customer_list.show')
    const { rows, count } = list(fields, context)
    return {
      RecordCount: count,
      CustomerList: rows.map((party) => ({ ...inList(party), is_bind_weixin: party.has_bind_wx })),
    }
  }),

  GetCustomerInfo: signedInAction(({ customerId, ...range }, context) => {
    const { book, hasRight } = context
    const party = withTags(book)(book.get(counterparty, customerId))
    const { id, customer_name, invoice_title, tax_number } = party
    const have_payee_project = divided(book, [id]).size
    // Whoever enters a bill needs this much, also without the right to see the record.
    if (!hasRight('customer_list.view') && !hasRight('customer_list.edit'))
      return { CustomerInfo: { id, customer_name, invoice_title, tax_number, have_payee_project } }
    const qrcodeimage = qrCode(`${portal}?customer=${id}`)
    return { CustomerInfo: { ...party, have_payee_project, qrcodeimage }, ...totals(context, id, range) }
  }),

  SaveCustomer: actionWithRight(
    addOrEditRight('customer_list', 'customerId'),
    ({ customerId, ...fields }, { book }) => {
      return { id: book.save(counterparty, fields, customerId).id }
    },
  ),

  DeleteCustomer: actionWithRight('customer_list.delete', ({ customerId }, { book }) => {
    const { id } = book.get(counterparty, customerId)
    // A sub-unit that bills name stays, and holds its counterparty.
    for (const unit of book.all(subUnit, { where: { payee_id: id } }))
      if (!book.isInUse(subUnit, unit.id)) book.remove(subUnit, unit.id)
    if (book.isInUse(counterparty, id)) refuse('该来往单位已有账单记录,不能删除。如不再往来,可以将其停用。')
    book.remove(counterparty, id)
  }),

  SetCustomerPassword: actionWithRight(
    'customer_list.edit',
    ({ customerId, login_name = '', password = '' }, { db, book }) => {
      const { id } = book.get(counterparty, customerId)
      if (!/^\w+$/.test(login_name)) refuse('登录账号只能由数字、字母和下划线组成')
      if (password.length < 6) refuse('密码不能小于6位')
      const taken = book.query(
        `select 1 from records where kind = 'counterparty' and deleted = 0 and id <> @id
           and fields ->> ${jsonPath(counterparty, 'login_name')} = @login_name`,
        { id, login_name },
      )
      if (taken.length) refuse('该登录账号已被使用')
      book.patchAsUser(counterparty, id, { login_name })
      sessions.setPassword(db, id, sessions.digest(password))
    },
  ),

  WeiXinUnbindByManager: actionWithRight('customer_list.edit', ({ customer_id }, { book }) => {
    book.patchAsUser(counterparty, customer_id, { has_bind_wx: 0 })
  }),

  /** The sub-units of a counterparty. */
  GetProjectList: signedInAction((fields, { book }) => {
    const where = { payee_id: Number(fields.payee_id) || 0 }
    const { rows, count } = book.list(subUnit, {
      where,
      keyword: fields.keyword,
      order: 'sort_id',
      page: fields,
    })
    return { RecordCount: count, ProjectList: rows }
  }),

  GetProjectInfo: signedInAction(({ projectId }, { book, hasRight }) => {
    const unit = book.get(subUnit, projectId)
    const action_list = allowedActions(book, subUnit, unit, hasRight)
    return { ProjectInfo: { ...unit, action_list } }
  }),

  SaveProject: actionWithRight(
    addOrEditRight('customer_list', 'projectId'),
    ({ projectId, ...fields }, { book }) => {
      book.save(subUnit, fields, projectId)
    },
  ),

  DeleteProject: actionWithRight('customer_list.delete', ({ projectId }, { book }) =>
    removeUnit(book, book.get(subUnit, projectId).id),
  ),
} satisfies Actions

function removeUnit(book: Book, id: number): void {
  if (book.isInUse(subUnit, id)) refuse('该子单位已有账单记录,不能删除。如不再使用,可以将其隐藏。')
  book.remove(subUnit, id)
}

/** What accounts may take a charge for. */
const charged: Kind[] = [income, expenditure, prereceivable, prepayable]

/**
 * What passed between the company and a counterparty, over the days of the bills or of their entry. What is open is
 * whole, whatever has settled some of it, and a sum is told to whoever may see all that it is made of.
 */
function totals(context: Context, party: number, range: RequestFields) {
  const { book, hasRight } = context
  const date = { from: range.start_time, to: range.end_time }
  const add_time = { from: range.start_time1, to: range.end_time1 }
  const where = { payee_id: party, audit_status: 3, date, add_time }
  const charges = charged.reduce(
    (sum, kind) => sum + book.totals(kind, { where }, 'charge_amount').charge_amount,
    0,
  )

  const moved = book.query<{ ledger: string; amount: number }>(
    `select ledger, yuan(total(effects.amount - charge)) as amount
     from effects join main.records entered on entered.id = record
     where effects.book = @book and party = @party and ledger in ('receivable', 'payable', 'prereceivable', 'prepayable')
       and effects.date >= @from and effects.date <= @to || '~' and add_time >= @from1 and add_time <= @to1 || '~'
     group by ledger`,
    {
      party,
      from: date.from ?? '',
      to: date.to || '9999',
      from1: add_time.from ?? '',
      to1: add_time.to || '9999',
    },
  )
  const open = (ledger: string) => moved.find((each) => each.ledger === ledger)?.amount ?? 0
  const sums = {
    income: book.totals(income, { where }, 'money').money,
    expenditure: book.totals(expenditure, { where }, 'money').money,
    receivable: open('receivable'),
    payable: open('payable'),
    prereceivable: open('prereceivable'),
    prepayable: open('prepayable'),
  }
  const sees = {
    income: hasRight('income_list.show'),
    expenditure: hasRight('expenditure_list.show'),
    receivable: maySee(context, 'receive_debt'),
    payable: maySee(context, 'pay_debt'),
    prereceivable: maySee(context, 'pre_receive'),
    prepayable: maySee(context, 'pre_pay'),
  }
  const told = (sum: number, ...of: (keyof typeof sums)[]) =>
    of.every((each) => sees[each]) ? formatAmount(sum) : maskedAmount
  const into = ['income', 'receivable', 'prereceivable'] as const
  const outOf = ['expenditure', 'payable', 'prepayable'] as const
  const inflow = sums.income + sums.receivable + sums.prereceivable
  const outflow = sums.expenditure + sums.payable + sums.prepayable

  return {
    income_sum: told(inflow, ...into),
    expenditure_sum: told(outflow, ...outOf),
    profit_sum: told(inflow - outflow - charges, ...into, ...outOf),
    total_income: told(sums.income, 'income'),
    total_expense: told(sums.expenditure, 'expenditure'),
    total_profit: told(sums.income - sums.expenditure, 'income', 'expenditure'),
    total_receivable: told(sums.receivable, 'receivable'),
    total_payable: told(sums.payable, 'payable'),
    total_receivablepayable: told(sums.receivable - sums.payable, 'receivable', 'payable'),
    total_prereceivable: told(sums.prereceivable, 'prereceivable'),
    total_prepayable: told(sums.prepayable, 'prepayable'),
    total_charge_amount: told(charges, 'income', 'expenditure', 'prereceivable', 'prepayable'),
  }
}
