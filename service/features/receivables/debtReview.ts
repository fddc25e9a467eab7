import { type Actions, type Context, approvalActions, actionWithRight, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  toLinkRow,
  findLinked,
  fieldNamed,
  jsonPath,
  round,
  parsePage,
  toSearchTerm,
  approvalTrail,
  formatAmount,
} from '../../core'
import { besideIt, shownBill, viewsSource } from '../../records/money/shownBill'
import { billSides } from '../../records/money/bills'
import { answered } from '../../records/basics/answers'
import { dealsOf } from '../../records/deals/links'
import { debtTotals } from './debts'
import { openOf, orderOf, shownDebt } from '../../records/money/debtEntry'
import {
  type Debt,
  type DebtSide,
  collecting,
  debtFlows,
  debtSides,
  payable,
  receivable,
} from '../../records/money/debts'

// One debt: what its detail page shows, and what has settled it.

const billLists: Record<string, string> = { income: 'income_list', expenditure: 'expenditure_list' }

/**
 * The bills that have settled a debt, what was written off, and the debts that it was set off against: as many of them as
 * the user may open, or finds in their lists.
 */
function settledBy(context: Context, side: DebtSide, debt: Debt) {
  const { book } = context
  const lists: Record<string, object[]> = {}
  const add = (list: string, row: object) => (lists[list] ??= []).push(row)
  for (const mover of findLinked(book, debt, side.ledger)) {
    const { kind, record, flow, amount } = mover
    const row = { ...toLinkRow(mover), amount: formatAmount(-amount) }
    if (flow === debtFlows.writtenOff) {
      if (context.hasRight(`${side.module}.view`)) add('bad_list', row)
      else if (context.hasRight(`${side.module}.show`)) add('bad_list', { ...row, id: 0 })
    } else {
      const list = billLists[kind.name]
      if (list) for (const told of besideIt(context, kind, record, row)) add(list, told)
      for (const [list, other] of against(context, side, { id: record.id, item: debt.id, amount }))
        add(list, other)
    }
  }
  return lists
}

/**
 * The debts on the other side of an offset: those that it has moved the other way, or that the other ledger keeps. Two
 * bills may make it, one of which belongs to the other. Where several debts meet several, each meets them in their order.
 */
function against(
  context: Context,
  side: DebtSide,
  { id, item, amount }: { id: number; item: number; amount: number },
): [list: string, row: object][] {
  const { book } = context
  const parts = book.unrestricted.query<{
    ledger: string
    item: number
    other: number
    amount: number
    until: number
  }>(
    `select *, sum(amount) over (partition by other order by item) as until from
       (select ledger, item, yuan(abs(amount)) as amount, ledger <> @ledger or amount * @amount < 0 as other
        from effects where +book = @book and +ledger in ('receivable', 'payable') and record in
          (select id from records where id in (@id, (select owner_id from records where id = @id))
           union select id from records where owner_id = @id and owner_id > 0))`,
    { id, amount, ledger: side.ledger },
  )
  const own = parts.find((part) => !part.other && part.item === item)!
  return parts.flatMap((part) => {
    if (!part.other) return []
    const start = Math.max(own.until - own.amount, part.until - part.amount)
    const shared = round(Math.min(own.until, part.until) - start)
    const kind = part.ledger === 'payable' ? payable : receivable
    const debt = shared > 0 && book.find(kind, part.item)
    if (!debt) return []
    const { category_name, date, remark } = debt
    const row = {
      id: debt.id,
      category_name,
      date,
      detail: remark,
      hg_amount: formatAmount(shared),
      amount: formatAmount(debt.amount),
      amount_balance: formatAmount(openOf(debt)),
    }
    const list = `hg_${part.ledger}_list`
    return besideIt(context, kind, debt, row).map((told): [string, object] => [list, told])
  })
}

function detail(side: DebtSide, debt: Debt, context: Context) {
  const { book, hasRight } = context
  const { kind, module } = side
  const lists = settledBy(context, side, debt)
  const moves = findLinked(book.unrestricted, debt, side.ledger)
  const made = ((lists[billLists[side.bill]!] ?? []) as { id: number }[]).filter(({ id }) => id)
  const approval = book.approval(kind, debt.id)
  const can = allowedActions(book, kind, debt, hasRight)
  const flag = (open: boolean) => (open && !debt.is_recyclebin ? '1' : '0')
  const stands = debt.audit_status === 3
  const touched = moves.length > 0
  const isOpen = stands && debt.amount_balance !== 0
  const pays = hasRight(`${side.bill}_list.add`) || collecting(debt, book).some(hasRight)
  const transfer = (wanted: 'income' | 'expenditure') => flag(side.bill === wanted && isOpen && pays)
  const view = (wanted: 'income' | 'expenditure') => flag(side.bill === wanted && made.length > 0)
  return {
    ...shownDebt(side, debt, book),
    ...answered(book)(debt),
    ...lists,
    ...dealsOf(context, debt),
    ...approvalTrail(approval),
    ...fieldNamed(side.bill === 'income' ? 'income_id' : 'expenditure_id', made[0]?.id ?? 0),
    action_list: {
      ...can,
      // What was settled stays with its counterparty, and can't be put back to approval.
      edit: flag(can.edit === '1' && !touched),
      correction: flag(can.edit === '1' && touched && !approval),
      delete: flag(can.delete === '1' && !touched),
      change_status: flag(can.change_status === '1' && !touched),
      transfer_income: transfer('income'),
      view_income: view('income'),
      transfer_expenditure: transfer('expenditure'),
      view_expenditure: view('expenditure'),
      hg_minus: flag(isOpen && debt.amount_balance < 0 && hasRight(`${module}.add`)),
      hg_minus_revoke: flag(
        moves.some(({ record }) => record.credit_id === debt.id) && hasRight(`${module}.add`),
      ),
      view_relation: viewsSource(context, debt),
    },
  }
}

/** The bills that have settled debts, or will once they are approved: one counterparty's, or all as a history. */
function settlements(side: DebtSide, fields: RequestFields, book: Book) {
  const bills = billSides[side.bill]
  const party = Number(fields.payee_id) || 0
  const order = orderOf(fields)
  const { size, offset } = parsePage(fields)
  const found = book.query<{ id: number; count: number }>(
    `select id, count(*) over () as count from records
     where book = @book and kind = @kind and deleted = 0 ${party ? 'and payee_id = @party and payee_id > 0' : ''}
       and (id in (select record from main.effects where book = @book and ledger = @ledger ${party ? 'and party = @party' : ''})
         or audit_status <> 3 and json_array_length(fields, ${jsonPath(bills.kind, 'settled_list')}) > 0)
     order by ${order.replace('-', '')} ${order.startsWith('-') ? 'desc' : 'asc'}, id desc limit @size offset @offset`,
    { kind: side.bill, ledger: side.ledger, party, size, offset },
  )
  const answersOf = answered(book)
  return {
    rows: found.map(({ id }) => {
      const bill = book.get(bills.kind, id)
      const { attribute } = answersOf(bill)
      const row = { ...shownBill(bills, bill), remark: bill.detail, attribute }
      // A history tells no more than whether the money still waits.
      return party ? row : { ...row, status: { 1: 1, 3: 2 }[bill.audit_status] ?? 0 }
    }),
    RecordCount: found[0]?.count ?? 0,
    ...debtTotals(side, book, { where: { payee_id: party || '' } }),
  }
}

/** What was written off, by whatever record that the user sees: of one counterparty's debts, or of a project's. */
function writeOffs(side: DebtSide, fields: RequestFields, book: Book) {
  const { size, offset } = parsePage(fields)
  const { payee_id, project_id } = fields
  const found = book.query<{ id: number; add_time: string; fields: string; amount: number; count: number }>(
    `select id, add_time, fields, yuan(total(-effects.amount)) as amount, count(*) over () as count
     from main.effects join records on records.id = record
     where effects.book = @book and ledger = @ledger and flow = ${debtFlows.writtenOff}
       and (@party = 0 or party = @party) and instr(words, @keyword) > 0
       and (@project = 0 or @project = (select project_id from main.records debt where debt.id = effects.item))
     group by records.id order by records.id desc limit @size offset @offset`,
    {
      ledger: side.ledger,
      party: Number(payee_id) || 0,
      project: Number(project_id) || 0,
      keyword: toSearchTerm(fields.keyword),
      size,
      offset,
    },
  )
  const answersOf = answered(book)
  return {
    AccountBadList: found.map(({ id, add_time, amount, ...row }) => {
      const { detail, remark = detail, answers = {} } = JSON.parse(row.fields)
      return {
        id,
        add_time,
        amount: formatAmount(amount),
        remark: remark ?? '',
        attribute: answersOf({ answers }).attribute,
      }
    }),
    RecordCount: found[0]?.count ?? 0,
    ...debtTotals(side, book, { where: { payee_id, project_id } }),
  }
}

const sideOf = ({ bad_type }: RequestFields) => (bad_type === '2' ? debtSides.payable : debtSides.receivable)

export const FinanceService = {
  GetAccountBadList: actionWithRight(
    (fields) => `${sideOf(fields).module}.show`,
    (fields, { book }) => writeOffs(sideOf(fields), fields, book),
  ),
  GetReceivableInfo: viewAction(receivable, 'receivableId', (debt, context) => ({
    ReceivableInfo: detail(debtSides.receivable, debt, context),
  })),
  GetPayableInfo: viewAction(payable, 'payableId', (debt, context) => ({
    PayableInfo: detail(debtSides.payable, debt, context),
  })),
  GetReceivableIncomeList: actionWithRight('receivable_list.show', (fields, { book }) => {
    const { rows, ...totals } = settlements(debtSides.receivable, fields, book)
    return { IncomeList: rows, ...totals }
  }),
  GetPayableExpenditureList: actionWithRight('payable_list.show', (fields, { book }) => {
    const { rows, ...totals } = settlements(debtSides.payable, fields, book)
    return { ExpenditureList: rows, ...totals }
  }),
  ...approvalActions(receivable, 'receivableId', {
    audit: 'AuditReceivable',
    reopen: 'ReceivableChangeStatus',
    remove: 'DeleteReceivable',
  }),
  ...approvalActions(payable, 'payableId', {
    audit: 'AuditPayable',
    reopen: 'PayableChangeStatus',
    remove: 'DeletePayable',
  }),
} satisfies Actions
