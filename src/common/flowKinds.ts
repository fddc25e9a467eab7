import { toast } from '@/shell/messages'
import { type PageName, openPage } from '@/shell/pages'
import type { Flag } from './flagNames'
import { same } from './numbers'
import type { ModuleKey, Operation } from './rights'
import { getPms } from './session'

// What moves money through a payment account: each kind by its code, and the page that shows such a record.

/** Raised by whatever has moved money through an account. */
export const moneyFlags: Flag[] = [
  'sync_pay_type',
  'sync_income_bill',
  'sync_spend_bill',
  'advance_sync',
  'prepay_sync',
  'loan_sync',
]

type Shown = [page: PageName, idField: string, query?: Record<string, number>]
type Kind = [label: string, ...shown: Shown | []]

/** The pages of records that a flow names by a word. */
const records = {
  income: ['billDetail', 'id', { bill_type: 0 }],
  expenditure: ['billDetail', 'id', { bill_type: 1 }],
  receivable: ['rapBillDetail', 'id', { billType: 0 }],
  payable: ['rapBillDetail', 'id', { billType: 1 }],
  prereceivable: ['advanceDetail', 'prereceivableId'],
  prepayable: ['prepayDetail', 'prepayableId'],
  inbound: ['erpOtherOrderDetail', 'id', { op_type: 1 }],
  outbound: ['erpOtherOrderDetail', 'id', { op_type: 2 }],
} satisfies Record<string, Shown>

/** Opens the record behind a row whose kind is a word; undefined where there is no page for it. */
export function recordOpener(data_type: string, id: number | string): (() => void) | undefined {
  if (!Object.hasOwn(records, data_type)) return
  const [page, idField, query]: Shown = records[data_type as keyof typeof records]
  return () => openPage(page, { ...query, [idField]: id })
}

const kinds: Record<string, Kind> = {
  1: ['收入', ...records.income],
  2: ['支出', ...records.expenditure],
  3: ['预收款', ...records.prereceivable],
  4: ['预付款', ...records.prepayable],
  5: ['股东投资', 'investmentBillDetail', 'id', { bill_type: 0 }],
  6: ['股东分红', 'investmentBillDetail', 'id', { bill_type: 1 }],
  7: ['借款', 'workerLoanDetail', 'id', { come_loan_type: 1 }],
  8: ['备用金', 'workerLoanDetail', 'id', { come_loan_type: 2 }],
  9: ['转入', 'transferPayTypeDetail', 'id'],
  10: ['转出', 'transferPayTypeDetail', 'id'],
  11: ['初始余额'],
}
const isTransfer = (kind: unknown) => same(kind, 9) || same(kind, 10)

/** The kinds in the order of their codes, for a filter. */
export const flowOptions = Object.entries(kinds).map(([code, [label]]) => ({ value: Number(code), label }))

interface Exceptions {
  /** Other pages for some kinds; '' opens nothing. */
  pages?: Record<string, PageName | ''>
  /** The right that opens a transfer. */
  right?: [ModuleKey, Operation]
}
const exceptions = {
  /** The recycle bin and the cash flow report. */
  records: {},
  /** One account's flow. */
  account: { pages: { 10: 'transferPayType' } },
  /** The ledger of balance changes. */
  changes: { pages: { 9: '', 10: '' } },
  /** The same in the book's bill-flow summary. */
  summary: { right: ['income_list', 'add'] },
} satisfies Record<string, Exceptions>

/** A row of a flow names its kind `data_type`; one of balance changes `flow_type`, with the operation. */
export interface FlowRow {
  data_type?: number | string
  flow_type?: number | string
  op_type_cn?: string
  data_id: number | string
}

/**
 * What a tap on a row does: it opens the record behind it. Undefined where a row leads nowhere; a balance change
 * leads to its record only when it came with the record's creation.
 */
export function flowOpener(row: FlowRow, list: keyof typeof exceptions): (() => void) | undefined {
  const { pages = {}, right = ['payment_account', 'transfer'] }: Exceptions = exceptions[list]
  const kind = String(row.data_type ?? row.flow_type)
  const [, detail, idField = 'id', query] = kinds[kind] ?? []
  const page = pages[kind] ?? detail
  if (!page || (row.op_type_cn ?? '新增') !== '新增') return
  return () =>
    isTransfer(kind) && !getPms(...right)
      ? toast('暂无转账权限')
      : openPage(page, { ...query, [idField]: row.data_id })
}

/** Whether a balance change offers a look ("查看") at its record. */
export const offersRecord = ({ flow_type, op_type_cn }: FlowRow) =>
  op_type_cn === '新增' && !isTransfer(flow_type) && flow_type !== 11
