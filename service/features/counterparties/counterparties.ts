import { auditStatuses } from '../../../src/shared/approvals'
import { counterpartyStatuses } from '../../../src/shared/counterparties'
import { debtSideCodes } from '../../../src/shared/debts'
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
  sortNumberOrder,
  formatAmount,
} from '../../core'
import { counterpartyDueDate } from '../../records/masterData/dueDate'
import { prepayable, prereceivable } from '../../records/money/advances'
import { expenditure, income } from '../../records/money/bills'
import { category } from '../../records/masterData/categories'
import { type Counterparty, counterparty, subUnit } from '../../records/masterData/counterparties'
import {
  pendingDeductions,
  createBalanceFilter,
  canSeeBalance,
  counterpartyBalance,
} from '../../records/money/counterpartyBalances'
import { toQrCodeUrl } from '../../records/masterData/qrCode'

/** Login page of the portal for counterparties. */
const portalUrl = 'https://portal.orvenla.example/login'

/**
 * Returns one page of counterparties. Disabled ones are only included if the request's `status` selects them, or if they have
 * a balance. With `hasBalance`, those with a balance come first, unless `balancesFirst` is false: the order would reveal
 * balances that the user can't see.
 */
function listCounterparties(
  fields: RequestFields,
  { book }: Context,
  hasBalance?: (party: number) => boolean,
  { balancesFirst = true } = {},
) {
  // A picker that hasn't loaded the tags yet sends the name of the tag.
  const { customer_type, default_customer_type: category_name } = fields
  const tag = category_name && book.first(category, { category_type: 'customertype', category_name })
  const listsDisabled = fields.status === String(counterpartyStatuses.disabled)
  const query = {
    where: {
      customer_type: customer_type || (tag ? tag.id : undefined),
      category_id: fields.category_id,
      status: listsDisabled ? counterpartyStatuses.disabled : { to: counterpartyStatuses.active },
    },
    keyword: fields.keyword,
    order: sortNumberOrder,
  }
  if (!hasBalance) {
    const { rows, count } = book.list(counterparty, { ...query, page: fields })
    return { rows: rows.map(createTagNameUpdater(book)), count }
  }
  const listedIds = book.ids(counterparty, query)
  const disabledQuery = { ...query, where: { ...query.where, status: counterpartyStatuses.disabled } }
  const disabledIdsWithBalance = listsDisabled ? [] : book.ids(counterparty, disabledQuery).filter(hasBalance)
  const orderedIds = balancesFirst
    ? [
        ...listedIds.filter(hasBalance),
        ...disabledIdsWithBalance,
        ...listedIds.filter((id) => !hasBalance(id)),
      ]
    : [...listedIds, ...disabledIdsWithBalance]
  const { size, offset } = parsePage(fields)
  const rows = orderedIds.slice(offset, offset + size).map((id) => book.get(counterparty, id))
  return { rows: rows.map(createTagNameUpdater(book)), count: orderedIds.length }
}

/** Returns a function that updates the names of a counterparty's tag and group, which may have been renamed. */
function createTagNameUpdater(book: Book) {
  const types = ['customertype', 'customergroup']
  const names = new Map(
    book
      .all(category, { where: { category_type: types } })
      .map(({ id, category_name }) => [id, category_name]),
  )
  return (party: Counterparty): Counterparty => ({
    ...party,
    customer_type_name: names.get(party.customer_type) ?? party.customer_type_name,
    category_name: names.get(party.category_id) ?? party.category_name,
  })
}

/** Returns which of these counterparties have sub-units. */
const findPartiesWithSubUnits = (book: Book, parties: number[]) =>
  new Set(book.all(subUnit, { where: { payee_id: parties } }).map(({ payee_id }) => payee_id))

const toCounterpartyRow = ({
  id,
  customer_name,
  customer_type_name,
  category_name,
  sort_id,
}: Counterparty) => ({
  id,
  customer_name,
  customer_type_name,
  category_name,
  sort_id,
})

export const FinanceService = {
  /** Counterparties with their balances. `add_type` selects the type of balance. */
  GetCustomerList: signedInAction((fields, context) => {
    const { book } = context
    const balanceType = fields.add_type
    const canSee = canSeeBalance(context, balanceType)
    const hasBalance = createBalanceFilter(context, balanceType)
    const { rows, count } = listCounterparties(fields, context, hasBalance, { balancesFirst: canSee })
    const ids = rows.map(({ id }) => id)
    const pending = canSee ? pendingDeductions(book, balanceType, ids) : new Map<number, number>()
    const partiesWithSubUnits = findPartiesWithSubUnits(book, ids)
    return {
      RecordCount: count,
      CustomerList: rows.map((party) => ({
        ...toCounterpartyRow(party),
        balance: canSee ? formatAmount(counterpartyBalance(book, balanceType, party.id)) : '',
        balance_toaudit: formatAmount(pending.get(party.id) ?? 0),
        have_payee_project: partiesWithSubUnits.has(party.id) ? 1 : 0,
      })),
    }
  }),

  /** Due date of a bill, by the counterparty's credit period. */
  GetAccountPeriod: signedInAction(({ account_period_type, payee_id, date = '' }, { book }) => {
    const side = account_period_type === String(debtSideCodes.payable) ? 'payable' : 'receivable'
    return { account_period: counterpartyDueDate(book.get(counterparty, payee_id), side, date) }
  }),
} satisfies Actions

export const CustomerService = {
  GetCustomerList: signedInAction((fields, context) => {
    context.requireRight('customer_list.show')
    const { rows, count } = listCounterparties(fields, context)
    return {
      RecordCount: count,
      CustomerList: rows.map((party) => ({ ...toCounterpartyRow(party), is_bind_weixin: party.has_bind_wx })),
    }
  }),

  GetCustomerInfo: signedInAction(({ customerId, ...range }, context) => {
    const { book, hasRight } = context
    const party = createTagNameUpdater(book)(book.get(counterparty, customerId))
    const { id, customer_name, invoice_title, tax_number } = party
    const have_payee_project = findPartiesWithSubUnits(book, [id]).size
    // Users who enter bills need these fields, even without the right to see the counterparty.
    if (!hasRight('customer_list.view') && !hasRight('customer_list.edit'))
      return { CustomerInfo: { id, customer_name, invoice_title, tax_number, have_payee_project } }
    const qrcodeimage = toQrCodeUrl(`${portalUrl}?customer=${id}`)
    return {
      CustomerInfo: { ...party, have_payee_project, qrcodeimage },
      ...calculateTotals(context, id, range),
    }
  }),

  SaveCustomer: actionWithRight(
    addOrEditRight('customer_list', 'customerId'),
    ({ customerId, ...fields }, { book }) => {
      return { id: book.save(counterparty, fields, customerId).id }
    },
  ),

  DeleteCustomer: actionWithRight('customer_list.delete', ({ customerId }, { book }) => {
    const { id } = book.get(counterparty, customerId)
    // Sub-units in use aren't deleted, and prevent the deletion of the counterparty.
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
      const sameLogin = book.query(
        `select 1 from records where kind = 'counterparty' and deleted = 0 and id <> @id
           and fields ->> ${jsonPath(counterparty, 'login_name')} = @login_name`,
        { id, login_name },
      )
      if (sameLogin.length) refuse('该登录账号已被使用')
      book.patchAsUser(counterparty, id, { login_name })
      sessions.setPassword(db, id, sessions.digest(password))
    },
  ),

  WeiXinUnbindByManager: actionWithRight('customer_list.edit', ({ customer_id }, { book }) => {
    book.patchAsUser(counterparty, customer_id, { has_bind_wx: 0 })
  }),

  /** Sub-units of a counterparty. */
  GetProjectList: signedInAction((fields, { book }) => {
    const where = { payee_id: Number(fields.payee_id) || 0 }
    const { rows, count } = book.list(subUnit, {
      where,
      keyword: fields.keyword,
      order: sortNumberOrder,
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
    removeSubUnit(book, book.get(subUnit, projectId).id),
  ),
} satisfies Actions

function removeSubUnit(book: Book, id: number): void {
  if (book.isInUse(subUnit, id)) refuse('该子单位已有账单记录,不能删除。如不再使用,可以将其隐藏。')
  book.remove(subUnit, id)
}

/** Kinds of records that can have a handling charge. */
const kindsWithCharge: Kind[] = [income, expenditure, prereceivable, prepayable]

/**
 * Calculates the totals of a counterparty in a range of bill dates and entry dates. Open amounts are reduced by all
 * settlements, even by those that the user can't see. A total is masked if the user lacks the right to one of its parts.
 */
function calculateTotals(context: Context, party: number, range: RequestFields) {
  const { book, hasRight } = context
  const date = { from: range.start_time, to: range.end_time }
  const add_time = { from: range.start_time1, to: range.end_time1 }
  const where = { payee_id: party, audit_status: auditStatuses.approved, date, add_time }
  const totalCharge = kindsWithCharge.reduce(
    (sum, kind) => sum + book.totals(kind, { where }, 'charge_amount').charge_amount,
    0,
  )
  const balances = sumBalances(book, party, range)
  const sums = {
    income: book.totals(income, { where }, 'money').money,
    expenditure: book.totals(expenditure, { where }, 'money').money,
    receivable: balances.get('receivable') ?? 0,
    payable: balances.get('payable') ?? 0,
    prereceivable: balances.get('prereceivable') ?? 0,
    prepayable: balances.get('prepayable') ?? 0,
  }
  const canSee = {
    income: hasRight('income_list.show'),
    expenditure: hasRight('expenditure_list.show'),
    receivable: canSeeBalance(context, 'receive_debt'),
    payable: canSeeBalance(context, 'pay_debt'),
    prereceivable: canSeeBalance(context, 'pre_receive'),
    prepayable: canSeeBalance(context, 'pre_pay'),
  }
  const formatIfVisible = (sum: number, ...parts: (keyof typeof sums)[]) =>
    parts.every((part) => canSee[part]) ? formatAmount(sum) : maskedAmount
  const inflowParts = ['income', 'receivable', 'prereceivable'] as const
  const outflowParts = ['expenditure', 'payable', 'prepayable'] as const
  const inflow = sums.income + sums.receivable + sums.prereceivable
  const outflow = sums.expenditure + sums.payable + sums.prepayable

  return {
    income_sum: formatIfVisible(inflow, ...inflowParts),
    expenditure_sum: formatIfVisible(outflow, ...outflowParts),
    profit_sum: formatIfVisible(inflow - outflow - totalCharge, ...inflowParts, ...outflowParts),
    total_income: formatIfVisible(sums.income, 'income'),
    total_expense: formatIfVisible(sums.expenditure, 'expenditure'),
    total_profit: formatIfVisible(sums.income - sums.expenditure, 'income', 'expenditure'),
    total_receivable: formatIfVisible(sums.receivable, 'receivable'),
    total_payable: formatIfVisible(sums.payable, 'payable'),
    total_receivablepayable: formatIfVisible(sums.receivable - sums.payable, 'receivable', 'payable'),
    total_prereceivable: formatIfVisible(sums.prereceivable, 'prereceivable'),
    total_prepayable: formatIfVisible(sums.prepayable, 'prepayable'),
    total_charge_amount: formatIfVisible(totalCharge, 'income', 'expenditure', 'prereceivable', 'prepayable'),
  }
}

/** Returns how much the postings of a range have changed each balance with a counterparty, in yuan by ledger. */
function sumBalances(book: Book, party: number, range: RequestFields): Map<string, number> {
  const sums = book.query<{ ledger: string; amount: number }>(
    `select ledger, yuan(total(effects.amount - charge)) as amount
     from effects join main.records entered on entered.id = record
     where effects.book = @book and party = @party and ledger in ('receivable', 'payable', 'prereceivable', 'prepayable')
       and effects.date >= @from and effects.date <= @to || '~' and add_time >= @from1 and add_time <= @to1 || '~'
     group by ledger`,
    {
      party,
      from: range.start_time ?? '',
      to: range.end_time || '9999',
      from1: range.start_time1 ?? '',
      to1: range.end_time1 || '9999',
    },
  )
  return new Map(sums.map(({ ledger, amount }) => [ledger, amount]))
}
