import { auditStatuses, hasApprovedVersion } from '../../../src/shared/approvals'
import { debtSideCodes, settlingBillStatuses } from '../../../src/shared/debts'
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
  keywordCondition,
  approvalTrail,
  formatAmount,
} from '../../core'
import { relatedRowIfVisible, toBillReply, canOpenSource } from '../../records/money/billReply'
import { billSides } from '../../records/money/bills'
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { listDealsOfBill } from '../../records/deals/dealLinks'
import { debtTotalsReply } from './debts'
import { openAmount, parseDebtOrder, toDebtReply } from '../../records/money/debtEntry'
import { type PendingSettlement, findPendingSettlements } from '../../records/money/pendingSettlements'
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
  const addRow = (list: string, row: object) => (lists[list] ??= []).push(row)
  for (const posting of findLinked(book, debt, side.ledger)) {
    const { kind, record, flow, amount } = posting
    // A settlement brings the balance towards 0, so its posting has the opposite sign.
    const row = { ...toLinkRow(posting), amount: formatAmount(-amount) }
    if (flow === debtFlows.writtenOff) {
      // With the id 0, the page shows no link to the write-off.
      if (context.hasRight(`${side.module}.view`)) addRow('bad_list', row)
      else if (context.hasRight(`${side.module}.show`)) addRow('bad_list', { ...row, id: 0 })
      continue
    }
    const billList = billLists[kind.name]
    if (billList)
      for (const visibleRow of relatedRowIfVisible(context, kind, record, row)) addRow(billList, visibleRow)
    const settlement = { recordId: record.id, debtId: debt.id, amount }
    for (const [list, debtRow] of findOffsetDebts(context, side, settlement)) addRow(list, debtRow)
  }
  for (const settlement of findPendingSettlements(book, side, debt))
    addRow(billLists[side.billKind]!, toPendingRow(context, side, settlement))
  return lists
}

/** Returns the row for a bill that awaits approval. Only the amount remains if the user may not see the bill. */
function toPendingRow(
  context: Context,
  { billKind }: DebtSide,
  { bill, amount: settledAmount }: PendingSettlement,
) {
  const { kind } = billSides[billKind]
  const amount = { amount: formatAmount(settledAmount), is_pending: 1 }
  const visibleBill = context.book.find(kind, bill.id)
  const [row] = visibleBill
    ? relatedRowIfVisible(context, kind, visibleBill, {
        ...toLinkRow({ kind, record: visibleBill }),
        ...amount,
      })
    : []
  return row ?? { id: 0, ...amount }
}

/** Returns the open amount of a debt without what pending bills will settle. 0 if they settle more than is open. */
function calculateAmountToSettle(book: Book, side: DebtSide, debt: Debt): number {
  const pendingSettlements = findPendingSettlements(book, side, debt)
  const rest = pendingSettlements.reduce((left, { amount }) => round(left - amount), openAmount(debt))
  // The open amount of a credit is below 0.
  return rest * openAmount(debt) > 0 ? rest : 0
}

/**
 * Lists the debts that an offset has set off against the debt `debtId`: those with the opposite sign, or in the other ledger.
 * An offset can consist of two bills, one of which owns the other. If it settles several debts on each side, they are matched
 * in their order. Returns each row with the reply field that it belongs to.
 */
function findOffsetDebts(
  context: Context,
  side: DebtSide,
  { recordId, debtId, amount }: { recordId: number; debtId: number; amount: number },
): [list: string, row: object][] {
  const { book } = context
  const settledDebts = book.withHiddenRecords.query<{
    ledger: string
    item: number
    is_opposite: number
    amount: number
    /** Sum of the debts on the same side up to this one. */
    sum_so_far: number
  }>(
    `select *, sum(amount) over (partition by is_opposite order by item) as sum_so_far from
       (select ledger, item, yuan(abs(amount)) as amount, ledger <> @ledger or amount * @amount < 0 as is_opposite
        from effects where +book = @book and +ledger in ('receivable', 'payable') and record in
          (select id from records where id in (@id, (select owner_id from records where id = @id))
           union select id from records where owner_id = @id and owner_id > 0))`,
    { id: recordId, amount, ledger: side.ledger },
  )
  const own = settledDebts.find(({ is_opposite, item }) => !is_opposite && item === debtId)!
  return settledDebts.flatMap((opposite) => {
    if (!opposite.is_opposite) return []
    // Both sides add up to the same sum. Two debts were set off against each other where their shares of it overlap.
    const overlapStart = Math.max(own.sum_so_far - own.amount, opposite.sum_so_far - opposite.amount)
    const offsetAmount = round(Math.min(own.sum_so_far, opposite.sum_so_far) - overlapStart)
    const kind = opposite.ledger === 'payable' ? payable : receivable
    const debt = offsetAmount > 0 && book.find(kind, opposite.item)
    if (!debt) return []
    const { category_name, date, remark } = debt
    const row = {
      id: debt.id,
      category_name,
      date,
      detail: remark,
      hg_amount: formatAmount(offsetAmount),
      amount: formatAmount(debt.amount),
      amount_balance: formatAmount(openAmount(debt)),
    }
    const list = `hg_${opposite.ledger}_list`
    return relatedRowIfVisible(context, kind, debt, row).map((visibleRow): [string, object] => [
      list,
      visibleRow,
    ])
  })
}

function detail(side: DebtSide, debt: Debt, context: Context) {
  const { book } = context
  const lists = listSettlements(context, side, debt)
  const settlingBills = (lists[billLists[side.billKind]!] ?? []) as { id: number }[]
  const billToOpen = settlingBills.find(({ id }) => id)
  const amountToSettle = calculateAmountToSettle(book, side, debt)
  return {
    ...toDebtReply(side, debt, book),
    ...createCustomFieldFormatter(book)(debt),
    ...lists,
    ...listDealsOfBill(context, debt),
    ...approvalTrail(book.approval(side.kind, debt.id)),
    ...fieldNamed(side.billKind === 'income' ? 'income_id' : 'expenditure_id', billToOpen?.id ?? 0),
    amount_to_settle: formatAmount(amountToSettle),
    action_list: listDebtActions(context, side, debt, { amountToSettle, hasBillToOpen: !!billToOpen }),
  }
}

/** Returns which buttons the detail page of a debt shows: '1' or '0' for each. */
function listDebtActions(
  context: Context,
  { kind, module, ledger, billKind }: DebtSide,
  debt: Debt,
  { amountToSettle, hasBillToOpen }: { amountToSettle: number; hasBillToOpen: boolean },
) {
  const { book, hasRight } = context
  const allowed = allowedActions(book, kind, debt, hasRight)
  const settlements = findLinked(book.withHiddenRecords, debt, ledger)
  const isPartlySettled = settlements.length > 0
  const isOpen = hasApprovedVersion(debt) && debt.amount_balance !== 0
  const hasRightToSettle = hasRight(`${billKind}_list.add`) || rightsToSettleDebt(debt, book).some(hasRight)
  const canSettle = isOpen && amountToSettle !== 0 && hasRightToSettle
  const isOffsetCredit = settlements.some(({ record }) => record.credit_id === debt.id)
  const flag = (isShown: boolean) => (isShown && !debt.is_recyclebin ? '1' : '0')
  return {
    ...allowed,
    // A debt that is partly settled keeps its counterparty, and can't be reset to await approval.
    edit: flag(allowed.edit === '1' && !isPartlySettled),
    correction: flag(allowed.edit === '1' && isPartlySettled),
    delete: flag(allowed.delete === '1' && !isPartlySettled),
    change_status: flag(allowed.change_status === '1' && !isPartlySettled),
    // Income settles receivables, expenses settle payables.
    transfer_income: flag(billKind === 'income' && canSettle),
    view_income: flag(billKind === 'income' && hasBillToOpen),
    transfer_expenditure: flag(billKind === 'expenditure' && canSettle),
    view_expenditure: flag(billKind === 'expenditure' && hasBillToOpen),
    // Offset a credit against other debts, or undo that.
    hg_minus: flag(isOpen && debt.amount_balance < 0 && hasRight(`${module}.add`)),
    hg_minus_revoke: flag(isOffsetCredit && hasRight(`${module}.add`)),
    view_relation: canOpenSource(context, debt),
  }
}

/** Lists the bills that settle debts, including those that still await approval: of one counterparty, or of all. */
function listSettlingBills(side: DebtSide, fields: RequestFields, book: Book) {
  const bills = billSides[side.billKind]
  const party = Number(fields.payee_id) || 0
  const order = parseDebtOrder(fields)
  const sortColumn = order.replace('-', '')
  const sortDirection = order.startsWith('-') ? 'desc' : 'asc'
  const { size, offset } = parsePage(fields)
  // Approved bills have postings in the ledger. Bills that await approval have only the list of the debts.
  const records = book.query<{ id: number; count: number }>(
    `select id, count(*) over () as count from records
     where book = @book and kind = @kind and deleted = 0 ${party ? 'and payee_id = @party and payee_id > 0' : ''}
       and (id in (select record from main.effects where book = @book and ledger = @ledger ${party ? 'and party = @party' : ''})
         or audit_status <> ${auditStatuses.approved} and json_array_length(fields, ${jsonPath(bills.kind, 'settled_list')}) > 0)
     order by ${sortColumn} ${sortDirection}, id desc limit @size offset @offset`,
    { kind: side.billKind, ledger: side.ledger, party, size, offset },
  )
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    rows: records.map(({ id }) => {
      const bill = book.get(bills.kind, id)
      const { attribute } = formatCustomFields(bill)
      const row = { ...toBillReply(bills, bill), remark: bill.detail, attribute }
      return party ? row : { ...row, status: statusesInListOfAll[row.status] ?? 0 }
    }),
    RecordCount: records[0]?.count ?? 0,
    ...debtTotalsReply(side, book, { where: { payee_id: party || '' } }),
  }
}

/** The `status` of a bill in the list for all counterparties, by its approval status. */
const statusesInListOfAll: Record<number, number> = {
  [auditStatuses.pending]: settlingBillStatuses.pending,
  [auditStatuses.approved]: settlingBillStatuses.approved,
}

/** Lists write-offs, also those made by bills: of one counterparty, or of one project. */
function listWriteOffs(side: DebtSide, fields: RequestFields, book: Book) {
  const { size, offset } = parsePage(fields)
  const { payee_id, project_id } = fields
  const [matches, keyword] = keywordCondition(fields.keyword)
  const records = book.query<{ id: number; add_time: string; fields: string; amount: number; count: number }>(
    `select id, add_time, fields, yuan(total(-effects.amount)) as amount, count(*) over () as count
     from main.effects join records on records.id = record
     where effects.book = @book and ledger = @ledger and flow = ${debtFlows.writtenOff}
       and (@party = 0 or party = @party) and ${matches}
       and (@project = 0 or @project = (select project_id from main.records debt where debt.id = effects.item))
     group by records.id order by records.id desc limit @size offset @offset`,
    {
      ledger: side.ledger,
      party: Number(payee_id) || 0,
      project: Number(project_id) || 0,
      keyword,
      size,
      offset,
    },
  )
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    AccountBadList: records.map(({ id, add_time, amount, ...row }) => {
      // The remark of a bill is stored as `detail`.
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
  bad_type === String(debtSideCodes.payable) ? debtSides.payable : debtSides.receivable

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
