import { moneyFlows } from '@/shared/moneyFlows'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import type { Flag } from '@/shared/flagNames'
import { same } from './numbers'
import { type RecordKind, openRecord } from './recordPages'
import type { ModuleKey, Operation } from '@/shared/rights'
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

/** The kinds that the flow of a project names by a word. */
const named = [
  'income',
  'expenditure',
  'receivable',
  'payable',
  'prereceivable',
  'prepayable',
  'inbound',
  'outbound',
] as const satisfies RecordKind[]

/** Opens the record behind a row whose kind is a word; undefined where it opens nothing. */
export function recordOpener(data_type: string, id: number | string): (() => void) | undefined {
  const kind = named.find((each) => each === data_type)
  return kind && (() => openRecord(kind, id))
}

const kinds: Partial<Record<string, { name: string; kind?: RecordKind }>> = moneyFlows
const isTransfer = (kind: unknown) => same(kind, 9) || same(kind, 10)

/** The kinds in the order of their codes, for a filter. */
export const flowOptions = Object.entries(moneyFlows).map(([code, { name: label }]) => ({
  value: Number(code),
  label,
}))

interface Exceptions {
  /** Its transfers open nothing, or those out of the account their form. */
  transfers?: 'closed' | 'form'
  /** The right that opens a transfer. */
  right?: [ModuleKey, Operation]
}
const exceptions = {
  /** The recycle bin and the cash flow report. */
  records: {},
  /** One account's flow. */
  account: { transfers: 'form' },
  /** The ledger of balance changes. */
  changes: { transfers: 'closed' },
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
  const { transfers, right = ['payment_account', 'transfer'] }: Exceptions = exceptions[list]
  const { data_type = row.flow_type, data_id: id, op_type_cn = '新增' } = row
  const { kind } = kinds[String(data_type)] ?? {}
  if (!kind || op_type_cn !== '新增') return
  if (kind !== 'transfer') return () => openRecord(kind, id)
  if (transfers === 'closed') return
  return () => {
    if (!getPms(...right)) toast('暂无转账权限')
    else if (transfers === 'form' && same(data_type, 10)) openPage('transferPayType', { id })
    else openRecord(kind, id)
  }
}

/** Whether a balance change offers a look ("查看") at its record. */
export const offersRecord = ({ flow_type, op_type_cn }: FlowRow) =>
  op_type_cn === '新增' && !isTransfer(flow_type) && flow_type !== 11
