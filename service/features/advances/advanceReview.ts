import { findAdvanceOperation, advanceSideCodes } from '../../../src/shared/advanceOperations'
import { auditStatuses } from '../../../src/shared/approvals'
import {
  type Actions,
  type Context,
  type ExactNames,
  type ApprovalActionNames,
  selectActions,
  approvalActions,
  signedInAction,
  actionWithRight,
  canOpen,
} from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  toLinkRow,
  findLinked,
  refuse,
  toReply,
  parsePage,
  keywordCondition,
  approvalStatusReply,
  approvalTrail,
  formatAmount,
  formatAmounts,
} from '../../core'
import { recordNames } from '../../core/links'
import { createCustomFieldFormatter } from '../../records/masterData/customFieldValues'
import { maskLinkedAmounts } from '../../records/deals/dealLinks'
import { parseDebtOrder } from '../../records/money/debtEntry'
import { creatorName } from '../../records/office/users'
import { relatedRowIfVisible } from '../../records/money/billReply'
import { reminderPermission } from '../../records/office/reminders'
import { type AdvanceRecord, findAddType, findAdvanceRecord, isBill } from './advances'
import {
  type AdvanceSide,
  advanceBalance,
  advanceSides,
  advanceOffsetType,
} from '../../records/money/advanceSides'
import { advanceTypes } from '../../records/money/advances'

// Balances, lists and detail pages of advances. Bills that an advance has paid are listed with the records of their side.

/** Builds the reply fields of an advance or of a bill paid from one, for lists and detail pages. */
function toAdvanceReply(side: AdvanceSide, record: AdvanceRecord, book: Book) {
  const { kind, ledger, billSide } = side
  const add_type = findAddType(side, record)
  const { date, detail, charge_amount, id } = record
  const approval = book.approval(isBill(record) ? billSide.kind : kind, id)
  const { status, status_cn } = approvalStatusReply(record)
  return {
    ...(isBill(record) ? toReply(billSide.kind, record) : toReply(kind, record)),
    add_type,
    category_name:
      add_type === advanceOffsetType ? '预收款对冲预付款' : findAdvanceOperation(add_type, ledger)?.title,
    // A bill uses up the advance that pays it.
    amount: formatAmount(isBill(record) ? -record.money : record.amount),
    charge_amount: formatAmount(charge_amount),
    prepayable_date: date,
    remark: detail,
    status,
    // The approval status is empty if no approval was needed.
    status_cn: status !== auditStatuses.approved || approval ? status_cn : '',
  }
}

const sumNamesByType = {
  [advanceTypes.goods]: 'goods',
  [advanceTypes.loan]: 'loan',
  [advanceTypes.deposit]: 'deposit',
} as const
type AdvanceSums = Record<'all' | (typeof sumNamesByType)[keyof typeof sumNamesByType], number>

/**
 * Returns the balance by type of advance on the last day of the requested period. Balances of a counterparty or a project are
 * complete for users who may see that counterparty or project. With a keyword, only records that the user can see count.
 */
function sumAdvances({ ledger }: AdvanceSide, fields: RequestFields, book: Book): AdvanceSums {
  const { end_time1, project_id, payee_project_id } = fields
  const [matches, keyword] = keywordCondition(fields.keyword)
  // `main.records` and `main.effects` also contain what the user can't see, `records` doesn't.
  const recordCondition = `and exists (select 1 from main.records where id = record
    and (@project = 0 or project_id = (select id from records where id = @project))
    and (@unit = 0 or payee_project_id = @unit) and add_time <= @enteredUntil || '~')`
  const filtersRecords = [end_time1, Number(project_id), Number(payee_project_id)].some(Boolean)
  const sumsByType = book.query<{ type: number; amount: number }>(
    `select item as type, yuan(total(party_sum)) as amount from
       (select party, item, sum(amount) as party_sum from main.effects where book = @book and ledger = @ledger
          and (@party = 0 or party = @party) and date <= @until || '~'
          ${filtersRecords ? recordCondition : ''} ${keyword && `and exists (select 1 from records where id = record and ${matches})`}
        group by party, item)
     cross join records on id = party group by item`,
    {
      ledger,
      keyword,
      party: Number(fields.payee_id) || 0,
      project: Number(project_id) || 0,
      unit: Number(payee_project_id) || 0,
      until: fields.end_time || '',
      enteredUntil: end_time1 || '',
    },
  )
  const totals: AdvanceSums = { all: 0, goods: 0, loan: 0, deposit: 0 }
  for (const { type, amount } of sumsByType) {
    totals[sumNamesByType[type as keyof typeof sumNamesByType]] = amount
    totals.all += amount
  }
  return totals
}

const fieldNames = {
  prereceivable: { all: 'prereceivable_balance', goods: 'pre_receive_balance' },
  prepayable: { all: 'prepayable_balance', goods: 'pre_pay_balance' },
}
/**
 * Converts the sums to reply fields, whose names depend on the side. The prefix `total_` is for lists of several
 * counterparties.
 */
const toSumFields = ({ ledger }: AdvanceSide, { all, goods, loan, deposit }: AdvanceSums, prefix = '') =>
  formatAmounts({
    [prefix + fieldNames[ledger].all]: all,
    [prefix + fieldNames[ledger].goods]: goods,
    [`${prefix}loan_balance`]: loan,
    [`${prefix}deposit_balance`]: deposit,
  })

function list(side: AdvanceSide, fields: RequestFields, book: Book) {
  const { category_id: advanceType, payee_id, payee_project_id, project_id, keyword } = fields
  const { rows, count } = book.listAcrossKinds<any>([side.kind, side.billSide.kind], {
    where: {
      type: advanceType || Object.values(advanceTypes), // bills that no advance has paid have the type 0
      payee_id,
      payee_project_id,
      project_id,
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
    },
    keyword,
    order: parseDebtOrder(fields),
    page: fields,
  })
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    rows: (rows as unknown as AdvanceRecord[]).map((row) => ({
      ...toAdvanceReply(side, row, book),
      attribute: formatCustomFields(row).attribute,
    })),
    RecordCount: count,
    ...toSumFields(side, sumAdvances(side, fields, book), 'total_'),
  }
}

interface CounterpartyRow extends AdvanceSums {
  payee_id: number
  count: number
}
const orders: Record<number, string> = { 2: '"all",', 3: '"all" desc,' }

/**
 * Lists the counterparties that have or had advances, by default those with the latest record first. Balances are complete
 * for all users who may see the counterparty, even if some of its records are hidden.
 */
function listCounterparties(side: AdvanceSide, fields: RequestFields, book: Book) {
  const { kind, billSide, ledger } = side
  const { size, offset } = parsePage(fields)
  const sumOfType = (type: number) => `yuan(total(amount) filter (where item = ${type}))`
  const rows = book.query<CounterpartyRow>(
    `select holder as payee_id, count(*) over () as count,
       coalesce(goods, 0) as goods, coalesce(loan, 0) as loan, coalesce(deposit, 0) as deposit,
       coalesce(balance, 0) as "all"
     from (select payee_id as holder, max(add_time) as last from main.records
           where book = @book and kind in (@kind, @bill) and type > 0 and deleted = 0 group by payee_id)
     join records party on party.id = holder
     left join (select party as of, yuan(total(amount)) as balance, ${sumOfType(advanceTypes.goods)} as goods,
                  ${sumOfType(advanceTypes.loan)} as loan, ${sumOfType(advanceTypes.deposit)} as deposit
                from main.effects where book = @book and ledger = @ledger group by party) on of = holder
     where coalesce(balance, 0) <> 0 or not @zero
     order by ${orders[Number(fields.sort_order)] ?? ''} last desc, holder desc limit @size offset @offset`,
    {
      kind: kind.name,
      bill: billSide.kind.name,
      ledger,
      zero: fields.un_show_zero === '1' ? 1 : 0,
      size,
      offset,
    },
  )
  const namesById = recordNames(
    book,
    rows.map(({ payee_id }) => payee_id),
  )
  return {
    CustomerList: rows.map(({ payee_id, ...totals }) => ({
      payee_id,
      payee_name: namesById.get(payee_id)!,
      ...toSumFields(side, totals),
    })),
    RecordCount: rows[0]?.count ?? 0,
    ...toSumFields(side, sumAdvances(side, {}, book), 'total_'),
  }
}

/** Reply fields for linked records, by their kind. */
const linkLists: Record<string, string> = {
  income: 'income_list',
  expenditure: 'expenditure_list',
  prereceivable: 'prereceivable_list',
  prepayable: 'prepayable_list',
  sales: 'sale_list',
  purchase: 'purchase_list',
  salesContract: 'contract_list',
  purchaseContract: 'contract_list',
}

/**
 * Lists the records that are linked to an advance: its bill, the order or contract that it was booked for, and the other
 * record of an offset.
 */
function listLinkedRecords(context: Context, side: AdvanceSide, record: AdvanceRecord) {
  const { book } = context
  const links = [
    ...(isBill(record) ? [{ kind: side.billSide.kind, record }] : []),
    ...findLinked(book, record, 'owner_id'),
    ...findLinked(book, record, 'contract_id'),
  ]
  const lists: Record<string, object[]> = {}
  for (const link of links) {
    const { kind, record } = link
    const list = linkLists[kind.name]
    const isAdvance = kind.name in advanceSides
    // Other advances are also shown to users who may only see them in lists, then without a link.
    if (!list || (!isAdvance && !canOpen(context, kind, record))) continue
    const row = maskLinkedAmounts(context, link, toLinkRow(link))
    const visibleRows = isAdvance ? relatedRowIfVisible(context, kind, record, row) : [row]
    for (const visibleRow of visibleRows) (lists[list] ??= []).push(visibleRow)
  }
  return lists
}

function detail(side: AdvanceSide, id: string | undefined, context: Context) {
  const { book, company, hasRight, requireRight, user } = context
  const record = findAdvanceRecord(side, id, book)
  // Users who have created or approve a record may open it without this right.
  if (!record || !book.isInvolved(record, user.id)) requireRight(`${side.module}.view`)
  if (!record) refuse('数据不存在或已被删除')

  const kind = isBill(record) ? side.billSide.kind : side.kind
  const allowed = allowedActions(book, kind, record, hasRight, side.module)
  return {
    ...toAdvanceReply(side, record, book),
    ...approvalStatusReply(record),
    // A bill has a category of its own, which its form needs.
    ...(isBill(record) && { category_name: record.category_name }),
    ...createCustomFieldFormatter(book)(record),
    ...approvalTrail(book.approval(kind, record.id)),
    ...listLinkedRecords(context, side, record),
    user_name: creatorName(company, record),
    action_list: {
      ...allowed,
      ...reminderPermission(hasRight, record),
      // An offset between advances can't be edited, because no form exists for it.
      ...(!isBill(record) && record.add_type === advanceOffsetType && { edit: '0' }),
    },
  }
}

/**
 * Creates the approval actions for advances. They also apply to bills that an advance has paid, with the rights for
 * advances.
 */
function advanceApprovalActions<const N extends ApprovalActionNames>(
  side: AdvanceSide,
  names: ExactNames<N>,
) {
  const advanceActions = approvalActions(side.kind, side.idField, names)
  const bills = approvalActions({ ...side.billSide.kind, module: side.module }, side.idField, names)
  return selectActions(advanceActions, (fields, { book }) => {
    const record = findAdvanceRecord(side, fields[side.idField], book)
    return record && isBill(record) ? bills : advanceActions
  })
}

export const FinanceService = {
  GetPreReceivableList: actionWithRight('prereceivable_list.show', (fields, { book }) => {
    const { rows, ...totals } = list(advanceSides.prereceivable, fields, book)
    return { PreReceivableList: rows, ...totals }
  }),
  GetPrePayableList: actionWithRight('prepayable_list.show', (fields, { book }) => {
    const { rows, ...totals } = list(advanceSides.prepayable, fields, book)
    return { PrePayableList: rows, ...totals }
  }),
  GetPreReceivableCustomerList: actionWithRight('prereceivable_list.show', (fields, { book }) =>
    listCounterparties(advanceSides.prereceivable, fields, book),
  ),
  GetPrePayableCustomerList: actionWithRight('prepayable_list.show', (fields, { book }) =>
    listCounterparties(advanceSides.prepayable, fields, book),
  ),

  // The required right depends on the record.
  GetPreReceivableInfo: signedInAction(({ prereceivableId }, context) => ({
    PreReceivableInfo: detail(advanceSides.prereceivable, prereceivableId, context),
  })),
  GetPrePayableInfo: signedInAction(({ prepayableId }, context) => ({
    PrePayableInfo: detail(advanceSides.prepayable, prepayableId, context),
  })),
  ...advanceApprovalActions(advanceSides.prereceivable, {
    audit: 'AuditPreReceivable',
    applyRevoke: 'ApplyRevokePreReceivable',
    auditRevoke: 'AuditRevokePreReceivable',
    remove: 'DeletePreReceivable',
  }),
  ...advanceApprovalActions(advanceSides.prepayable, {
    audit: 'AuditPrePayable',
    applyRevoke: 'ApplyRevokePrePayable',
    auditRevoke: 'AuditRevokePrePayable',
    remove: 'DeletePrePayable',
  }),

  /**
   * Returns how much of a document can be paid from an advance of the counterparty, or with `op_type` 2 from an advance paid
   * to it.
   */
  GetPreReceivePayBalance: signedInAction(({ payee_id, op_type }, { book, hasRight }) => {
    const isPaidAdvance = op_type === String(advanceSideCodes.paid)
    const side = isPaidAdvance ? advanceSides.prepayable : advanceSides.prereceivable
    // Users who may pay such documents also see the balance.
    const paymentRights = isPaidAdvance
      ? (['stock_purchase_list.payment', 'contract_list2.payment'] as const)
      : ([
          'stock_sale_list.payment',
          'contract_list1.payment',
          'member_sale_list.edit',
          'member_sale_list.add',
        ] as const)
    const canSeeBalance = hasRight(`${side.module}.show`) || paymentRights.some(hasRight)
    return { Balance: formatAmount(canSeeBalance ? advanceBalance(book, side, Number(payee_id) || 0) : 0) }
  }),
} satisfies Actions
