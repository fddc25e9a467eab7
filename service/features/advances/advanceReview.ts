import { findAdvanceOperation } from '../../../src/shared/advanceOperations'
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
  toSearchTerm,
  approvalStatusText,
  approvalTrail,
  formatAmount,
  formatAmounts,
} from '../../core'
import { recordNames } from '../../core/links'
import { answered } from '../../records/basics/answers'
import { asTold } from '../../records/deals/links'
import { orderOf } from '../../records/money/debtEntry'
import { makerOf } from '../../records/office/people'
import { besideIt } from '../../records/money/shownBill'
import { mayRemind } from '../../records/office/reminders'
import { type Operation, addTypeOf, findOperation, isBill } from './advances'
import { type AdvanceSide, advanceLeft, advanceSides, offsetType } from '../../records/money/advanceUse'
import { advance } from '../../records/money/advances'

// What shows advances: balances by counterparty, lists, details. What a bill has used up stands among the records of
// its side, though it is a bill.

/** An advance, or a bill that one has paid, as lists and its detail show it. */
function shownAdvance(side: AdvanceSide, record: Operation, book: Book) {
  const { kind, ledger, bills } = side
  const add_type = addTypeOf(side, record)
  const { date, detail, charge_amount, audit_status, id } = record
  const approval = book.approval(isBill(record) ? bills.kind : kind, id)
  return {
    ...(isBill(record) ? toReply(bills.kind, record) : toReply(kind, record)),
    add_type,
    category_name:
      add_type === offsetType ? '预收款对冲预付款' : findAdvanceOperation(add_type, ledger)?.title,
    amount: formatAmount(isBill(record) ? -record.money : record.amount),
    charge_amount: formatAmount(charge_amount),
    prepayable_date: date,
    remark: detail,
    status: audit_status,
    // Where nobody had to approve it there is nothing to tell.
    status_cn: audit_status !== 3 || approval ? approvalStatusText(record) : '',
  }
}

const total = { [advance.goods]: 'goods', [advance.loan]: 'loan', [advance.deposit]: 'deposit' } as const
type Sums = Record<'all' | (typeof total)[keyof typeof total], number>

/**
 * What the approved records that a question finds come to, by type. What is left with a counterparty, or of that for a
 * project, is whole for whoever sees those; a keyword finds only what he can read.
 */
function sumsOf({ ledger }: AdvanceSide, fields: RequestFields, book: Book): Sums {
  const { start_time1, end_time1, project_id, payee_project_id } = fields
  const keyword = toSearchTerm(fields.keyword)
  const ofRecord = `and exists (select 1 from main.records where id = record
    and (@project = 0 or project_id = (select id from records where id = @project))
    and (@unit = 0 or payee_project_id = @unit) and add_time >= @from1 and add_time <= @to1 || '~')`
  const asksRecords = [start_time1, end_time1, Number(project_id), Number(payee_project_id)].some(Boolean)
  const ofWords = 'and exists (select 1 from records where id = record and instr(words, @keyword) > 0)'
  const found = book.query<{ item: number; amount: number }>(
    `select item, yuan(total(held)) as amount from
       (select party, item, sum(amount) as held from main.effects where book = @book and ledger = @ledger
          and (@party = 0 or party = @party) and date >= @from and date <= @to || '~'
          ${asksRecords ? ofRecord : ''} ${keyword ? ofWords : ''}
        group by party, item)
     cross join records on id = party group by item`,
    {
      ledger,
      keyword,
      party: Number(fields.payee_id) || 0,
      project: Number(project_id) || 0,
      unit: Number(payee_project_id) || 0,
      from: fields.start_time || '',
      to: fields.end_time || '9999',
      from1: start_time1 || '',
      to1: end_time1 || '9999',
    },
  )
  const sums: Sums = { all: 0, goods: 0, loan: 0, deposit: 0 }
  for (const { item, amount } of found) {
    sums[total[item as keyof typeof total]] = amount
    sums.all += amount
  }
  return sums
}

const names = {
  prereceivable: { all: 'prereceivable_balance', goods: 'pre_receive_balance' },
  prepayable: { all: 'prepayable_balance', goods: 'pre_pay_balance' },
}
/** Sums under the names of their side: those of one counterparty, or, as `total_…`, of several. */
const named = ({ ledger }: AdvanceSide, { all, goods, loan, deposit }: Sums, total = '') =>
  formatAmounts({
    [total + names[ledger].all]: all,
    [total + names[ledger].goods]: goods,
    [`${total}loan_balance`]: loan,
    [`${total}deposit_balance`]: deposit,
  })

function list(side: AdvanceSide, fields: RequestFields, book: Book) {
  const { category_id, payee_id, payee_project_id, project_id, keyword } = fields
  const { rows, count } = book.listAcrossKinds<any>([side.kind, side.bills.kind], {
    where: {
      type: category_id || Object.values(advance),
      payee_id,
      payee_project_id,
      project_id,
      date: { from: fields.start_time, to: fields.end_time },
      add_time: { from: fields.start_time1, to: fields.end_time1 },
    },
    keyword,
    order: orderOf(fields),
    page: fields,
  })
  const answersOf = answered(book)
  return {
    rows: (rows as unknown as Operation[]).map((row) => ({
      ...shownAdvance(side, row, book),
      attribute: answersOf(row).attribute,
    })),
    RecordCount: count,
    ...named(side, sumsOf(side, fields, book), 'total_'),
  }
}

interface Party extends Sums {
  payee_id: number
  count: number
}
const orders: Record<number, string> = { 2: '"all",', 3: '"all" desc,' }

/**
 * Whoever has money in advance with the company, or once had: whom the last record was entered for comes first. What a
 * counterparty holds is told to all who see it, also where its records are hidden.
 */
function parties(side: AdvanceSide, fields: RequestFields, book: Book) {
  const { kind, bills, ledger } = side
  const { size, offset } = parsePage(fields)
  const held = (type: number) => `yuan(total(amount) filter (where item = ${type}))`
  const found = book.query<Party>(
    `select holder as payee_id, count(*) over () as count,
       coalesce(goods, 0) as goods, coalesce(loan, 0) as loan, coalesce(deposit, 0) as deposit,
       coalesce(balance, 0) as "all"
     from (select payee_id as holder, max(add_time) as last from main.records
           where book = @book and kind in (@kind, @bill) and type > 0 and deleted = 0 group by payee_id)
     join records party on party.id = holder
     left join (select party as of, yuan(total(amount)) as balance, ${held(advance.goods)} as goods,
                  ${held(advance.loan)} as loan, ${held(advance.deposit)} as deposit
                from main.effects where book = @book and ledger = @ledger group by party) on of = holder
     where coalesce(balance, 0) <> 0 or not @zero
     order by ${orders[Number(fields.sort_order)] ?? ''} last desc, holder desc limit @size offset @offset`,
    {
      kind: kind.name,
      bill: bills.kind.name,
      ledger,
      zero: fields.un_show_zero === '1' ? 1 : 0,
      size,
      offset,
    },
  )
  const called = recordNames(
    book,
    found.map(({ payee_id }) => payee_id),
  )
  return {
    CustomerList: found.map(({ payee_id, ...sums }) => ({
      payee_id,
      payee_name: called.get(payee_id)!,
      ...named(side, sums),
    })),
    RecordCount: found[0]?.count ?? 0,
    ...named(side, sumsOf(side, {}, book), 'total_'),
  }
}

/** Under which list a detail tells of what it is linked to, by the kind of that. */
const lists: Record<string, string> = {
  income: 'income_list',
  expenditure: 'expenditure_list',
  prereceivable: 'prereceivable_list',
  prepayable: 'prepayable_list',
  sales: 'sale_list',
  purchase: 'purchase_list',
  salesContract: 'contract_list',
  purchaseContract: 'contract_list',
}

/** The bill that a record is, the deal that it was booked for, and the other half of an offset. */
function linksOf(context: Context, side: AdvanceSide, record: Operation) {
  const { book } = context
  const links = [
    ...(isBill(record) ? [{ kind: side.bills.kind, record }] : []),
    ...findLinked(book, record, 'owner_id'),
    ...findLinked(book, record, 'contract_id'),
  ]
  const found: Record<string, object[]> = {}
  for (const link of links) {
    const { kind, record } = link
    const list = lists[kind.name]
    if (!list) continue
    const row = asTold(context, link, toLinkRow(link))
    const isAdvance = kind.name in advanceSides
    const told = isAdvance
      ? besideIt(context, kind, record, row)
      : canOpen(context, kind, record)
        ? [row]
        : []
    for (const each of told) (found[list] ??= []).push(each)
  }
  return found
}

function detail(side: AdvanceSide, id: string | undefined, context: Context) {
  const { book, company, hasRight, requireRight, user } = context
  const record = findOperation(side, id, book)
  if (!record || !book.isInvolved(record, user.id)) requireRight(`${side.module}.view`)
  if (!record) refuse('数据不存在或已被删除')

  const bill = isBill(record)
  const kind = bill ? side.bills.kind : side.kind
  const can = allowedActions(book, kind, record, hasRight, side.module)
  return {
    ...shownAdvance(side, record, book),
    status_cn: approvalStatusText(record),
    // What is used up is filed like any other bill: its form asks for that category.
    ...(bill && { category_name: record.category_name }),
    ...answered(book)(record),
    ...approvalTrail(book.approval(kind, record.id)),
    ...linksOf(context, side, record),
    user_name: makerOf(company, record),
    action_list: {
      ...can,
      ...mayRemind(hasRight, record),
      // No form enters an offset of two advances again.
      ...(!bill && record.add_type === offsetType && { edit: '0' }),
    },
  }
}

/** The decisions on advances, and under the same names those on bills that one has paid: with the rights to advances. */
function review<const N extends ApprovalActionNames>(side: AdvanceSide, names: ExactNames<N>) {
  const own = approvalActions(side.kind, side.id, names)
  const bills = approvalActions({ ...side.bills.kind, module: side.module }, side.id, names)
  return selectActions(own, (fields, { book }) => {
    const record = findOperation(side, fields[side.id], book)
    return record && isBill(record) ? bills : own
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
    parties(advanceSides.prereceivable, fields, book),
  ),
  GetPrePayableCustomerList: actionWithRight('prepayable_list.show', (fields, { book }) =>
    parties(advanceSides.prepayable, fields, book),
  ),

  // Who may see a record follows from the record.
  GetPreReceivableInfo: signedInAction(({ prereceivableId }, context) => ({
    PreReceivableInfo: detail(advanceSides.prereceivable, prereceivableId, context),
  })),
  GetPrePayableInfo: signedInAction(({ prepayableId }, context) => ({
    PrePayableInfo: detail(advanceSides.prepayable, prepayableId, context),
  })),
  ...review(advanceSides.prereceivable, {
    audit: 'AuditPreReceivable',
    applyRevoke: 'ApplyRevokePreReceivable',
    auditRevoke: 'AuditRevokePreReceivable',
    remove: 'DeletePreReceivable',
  }),
  ...review(advanceSides.prepayable, {
    audit: 'AuditPrePayable',
    applyRevoke: 'ApplyRevokePrePayable',
    auditRevoke: 'AuditRevokePrePayable',
    remove: 'DeletePrePayable',
  }),

  /** What a document's counterparty could pay from what it has paid in advance (1), or the company from that (2). */
  GetPreReceivePayBalance: signedInAction(({ payee_id, op_type }, { book, hasRight }) => {
    const side = op_type === '2' ? advanceSides.prepayable : advanceSides.prereceivable
    const paying =
      op_type === '2'
        ? (['stock_purchase_list.payment', 'contract_list2.payment'] as const)
        : ([
            'stock_sale_list.payment',
            'contract_list1.payment',
            'member_sale_list.edit',
            'member_sale_list.add',
          ] as const)
    const sees = hasRight(`${side.module}.show`) || paying.some(hasRight)
    return { Balance: formatAmount(sees ? advanceLeft(book, side, Number(payee_id) || 0) : 0) }
  }),
} satisfies Actions
