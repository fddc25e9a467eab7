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
import { relatedRowIfVisible, toBillReply, canOpenSource } from '../../records/money/billReply'
import { billSides } from '../../records/money/bills'
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { listDealsOfBill } from '../../records/deals/dealLinks'
import { debtTotalsReply } from './debts'
import { openAmount, parseDebtOrder, toDebtReply } from '../../records/money/debtEntry'
import {
  type Debt,
  type DebtSide,
  rightsToSettleDebt,
  debtFlows,
  debtSides,
  payable,
  receivable,
} from '../../records/money/debts'

// The detail page of a debt, and the lists of what has settled debts.

const billLists: Record<string, string> = { income: 'income_list', expenditure: 'expenditure_list' }

/**
 * Lists the bills, write-offs and offsets that have settled a debt, by reply field. Records that the user may neither open
 * nor find in their lists are left out.
 */
function listSettlements(context: Context, side: DebtSide, debt: Debt) {
  const { book } = context
  const lists: Record<string, object[]> = {}
  const add = (list: string, row: object) => (lists[list] ??= []).push(row)
  for (const posting of findLinked(book, debt, side.ledger)) {
    const { kind, record, flow, amount } = posting
    const row = { ...toLinkRow(posting), amount: formatAmount(-amount) }
    if (flow === debtFlows.writtenOff) {
      if (context.hasRight(`${side.module}.view`)) add('bad_list', row)
      else if (context.hasRight(`${side.module}.show`)) add('bad_list', { ...row, id: 0 })
    } else {
      const list = billLists[kind.name]
      if (list)
        for (const visibleRow of relatedRowIfVisible(context, kind, record, row)) add(list, visibleRow)
      for (const [list, other] of findOffsetDebts(context, side, { id: record.id, item: debt.id, amount }))
        add(list, other)
    }
  }
  return lists
}

/**
 * Lists the debts that an offset has set off against this one: those with the opposite sign, or in the other ledger. An
 * offset can consist of two bills, one of which owns the other. If it settles several debts on each side, they are matched
 * in their order.
 */
function findOffsetDebts(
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
  const ownPart = parts.find((part) => !part.other && part.item === item)!
  return parts.flatMap((part) => {
    if (!part.other) return []
    const sharedStart = Math.max(ownPart.until - ownPart.amount, part.until - part.amount)
    const shared = round(Math.min(ownPart.until, part.until) - sharedStart)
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
      amount_balance: formatAmount(openAmount(debt)),
    }
    const list = `hg_${part.ledger}_list`
    return relatedRowIfVisible(context, kind, debt, row).map((visibleRow): [string, object] => [
      list,
      visibleRow,
    ])
  })
}

function detail(side: DebtSide, debt: Debt, context: Context) {
  const { book, hasRight } = context
  const { kind, module } = side
  const lists = listSettlements(context, side, debt)
  const postings = findLinked(book.unrestricted, debt, side.ledger)
  const billRows = ((lists[billLists[side.billKind]!] ?? []) as { id: number }[]).filter(({ id }) => id)
  const approval = book.approval(kind, debt.id)
  const allowed = allowedActions(book, kind, debt, hasRight)
  const flag = (open: boolean) => (open && !debt.is_recyclebin ? '1' : '0')
  const isInEffect = debt.audit_status === 3
  const isPartlySettled = postings.length > 0
  const isOpen = isInEffect && debt.amount_balance !== 0
  const canSettle = hasRight(`${side.billKind}_list.add`) || rightsToSettleDebt(debt, book).some(hasRight)
  const transfer = (billKind: 'income' | 'expenditure') =>
    flag(side.billKind === billKind && isOpen && canSettle)
  const view = (billKind: 'income' | 'expenditure') => flag(side.billKind === billKind && billRows.length > 0)
  return {
    ...toDebtReply(side, debt, book),
    ...createCustomFieldFormatter(book)(debt),
    ...lists,
    ...listDealsOfBill(context, debt),
    ...approvalTrail(approval),
    ...fieldNamed(side.billKind === 'income' ? 'income_id' : 'expenditure_id', billRows[0]?.id ?? 0),
    action_list: {
      ...allowed,
      // A debt that is partly settled keeps its counterparty, and can't be reset to await approval.
      edit: flag(allowed.edit === '1' && !isPartlySettled),
      correction: flag(allowed.edit === '1' && isPartlySettled && !approval),
      delete: flag(allowed.delete === '1' && !isPartlySettled),
      change_status: flag(allowed.change_status === '1' && !isPartlySettled),
      transfer_income: transfer('income'),
      view_income: view('income'),
      transfer_expenditure: transfer('expenditure'),
      view_expenditure: view('expenditure'),
      hg_minus: flag(isOpen && debt.amount_balance < 0 && hasRight(`${module}.add`)),
      hg_minus_revoke: flag(
        postings.some(({ record }) => record.credit_id === debt.id) && hasRight(`${module}.add`),
      ),
      view_relation: canOpenSource(context, debt),
    },
  }
}

/** Lists the bills that settle debts, including those that still await approval: of one counterparty, or of all. */
function listSettlingBills(side: DebtSide, fields: RequestFields, book: Book) {
  const bills = billSides[side.billKind]
  const party = Number(fields.payee_id) || 0
  const order = parseDebtOrder(fields)
  const { size, offset } = parsePage(fields)
  const records = book.query<{ id: number; count: number }>(
    `select id, count(*) over () as count from records
     where book = @book and kind = @kind and deleted = 0 ${party ? 'and payee_id = @party and payee_id > 0' : ''}
       and (id in (select record from main.effects where book = @book and ledger = @ledger ${party ? 'and party = @party' : ''})
         or audit_status <> 3 and json_array_length(fields, ${jsonPath(bills.kind, 'settled_list')}) > 0)
     order by ${order.replace('-', '')} ${order.startsWith('-') ? 'desc' : 'asc'}, id desc limit @size offset @offset`,
    { kind: side.billKind, ledger: side.ledger, party, size, offset },
  )
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    rows: records.map(({ id }) => {
      const bill = book.get(bills.kind, id)
      const { attribute } = formatCustomFields(bill)
      const row = { ...toBillReply(bills, bill), remark: bill.detail, attribute }
      // In the list for all counterparties, `status` only says whether the bill awaits approval (1) or is approved (2).
      return party ? row : { ...row, status: { 1: 1, 3: 2 }[bill.audit_status] ?? 0 }
    }),
    RecordCount: records[0]?.count ?? 0,
    ...debtTotalsReply(side, book, { where: { payee_id: party || '' } }),
  }
}

/** Lists write-offs, also those made by bills: of one counterparty, or of one project. */
function listWriteOffs(side: DebtSide, fields: RequestFields, book: Book) {
  const { size, offset } = parsePage(fields)
  const { payee_id, project_id } = fields
  const records = book.query<{ id: number; add_time: string; fields: string; amount: number; count: number }>(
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
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    AccountBadList: records.map(({ id, add_time, amount, ...row }) => {
      const { detail, remark = detail, answers = {} } = JSON.parse(row.fields)
      return {
        id,
        add_time,
        amount: formatAmount(amount),
        remark: remark ?? '',
        attribute: formatCustomFields({ answers }).attribute,
      }
    }),
    RecordCount: records[0]?.count ?? 0,
    ...debtTotalsReply(side, book, { where: { payee_id, project_id } }),
  }
}

const debtSideOf = ({ bad_type }: RequestFields) =>
  bad_type === '2' ? debtSides.payable : debtSides.receivable

export const FinanceService = {
  GetAccountBadList: actionWithRight(
    (fields) => `${debtSideOf(fields).module}.show`,
    (fields, { book }) => listWriteOffs(debtSideOf(fields), fields, book),
  ),
  GetReceivableInfo: viewAction(receivable, 'receivableId', (debt, context) => ({
    ReceivableInfo: detail(debtSides.receivable, debt, context),
  })),
  GetPayableInfo: viewAction(payable, 'payableId', (debt, context) => ({
    PayableInfo: detail(debtSides.payable, debt, context),
  })),
  GetReceivableIncomeList: actionWithRight('receivable_list.show', (fields, { book }) => {
    const { rows, ...totals } = listSettlingBills(debtSides.receivable, fields, book)
    return { IncomeList: rows, ...totals }
  }),
  GetPayableExpenditureList: actionWithRight('payable_list.show', (fields, { book }) => {
    const { rows, ...totals } = listSettlingBills(debtSides.payable, fields, book)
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
