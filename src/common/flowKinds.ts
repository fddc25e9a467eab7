import { moneyFlows, accountFlows } from '@/shared/moneyFlows'
import { openPage } from '@/shell/pages'
import type { Flag } from '@/shared/flagNames'
import { isSameValue } from './numbers'
import { type RecordKind, openRecord } from './recordPages'
import type { ModuleKey, Operation } from '@/shared/rights'
import { getPms } from './session'
import { showMissingRight } from './sessionRefresh'

// Flows are the entries of a payment account: income, expenses, transfers and other records that move its money. This module
// knows their kinds, and opens the record behind an entry.

/** Reload flags of all records that move money through a payment account. */
export const moneyFlags: Flag[] = [
  'sync_pay_type',
  'sync_income_bill',
  'sync_spend_bill',
  'advance_sync',
  'prepay_sync',
  'loan_sync',
]

/** The kinds of record in the flow list of a project, which contains their names instead of codes. */
const projectFlowKinds = [
  'income',
  'expenditure',
  'receivable',
  'payable',
  'prereceivable',
  'prepayable',
  'inbound',
  'outbound',
] as const satisfies RecordKind[]

/**
 * Returns a function that opens the record behind a row in the flow list of a project. Returns undefined if such records
 * have no page. `data_type` is the kind of record, such as 'income'.
 */
export function projectFlowOpener(data_type: string, id: number | string): (() => void) | undefined {
  const kind = projectFlowKinds.find((each) => each === data_type)
  return kind && (() => openRecord(kind, id))
}

const flowsByCode: Partial<Record<string, { name: string; kind?: RecordKind }>> = moneyFlows
const isTransfer = (kind: unknown) =>
  isSameValue(kind, accountFlows.transferIn) || isSameValue(kind, accountFlows.transferOut)

/** The kinds of flow as options of a filter, in the order of their codes. */
export const flowOptions = Object.entries(moneyFlows).map(([code, { name: label }]) => ({
  value: Number(code),
  label,
}))

interface ListRules {
  /** `closed`: transfers can't be opened. `form`: transfers out of the account open in their form. */
  transfers?: 'closed' | 'form'
  /** Permission that is needed to open a transfer. */
  right?: [ModuleKey, Operation]
}
/** How the lists of flows differ. */
const listRules = {
  /** The recycle bin and the cash flow report. */
  records: {},
  /** The flows of one account. */
  account: { transfers: 'form' },
  /** The list of balance changes. */
  changes: { transfers: 'closed' },
  /** The list of balance changes in the bill summary of the book. */
  summary: { right: ['income_list', 'add'] },
} satisfies Record<string, ListRules>

/** An entry of a list. Its kind is in `data_type`, or in lists of balance changes in `flow_type`. */
export interface FlowRow {
  data_type?: number | string
  flow_type?: number | string
  /** What has changed the balance. Missing in lists that only contain new records. */
  op_type_cn?: string
  data_id: number | string
}

/** `op_type_cn` of balance changes that a new record has made. Only these lead to their record. */
const newRecordText = '新增'

/**
 * Returns a function that opens the record behind a row in a list of money flows. Returns undefined if the row can't be
 * opened. `list` is the name of the list, such as 'account'.
 */
export function flowOpener(row: FlowRow, list: keyof typeof listRules): (() => void) | undefined {
  const { transfers, right = ['payment_account', 'transfer'] }: ListRules = listRules[list]
  const { data_type: flowCode = row.flow_type, data_id: id, op_type_cn = newRecordText } = row
  const { kind } = flowsByCode[String(flowCode)] ?? {}
  if (!kind || op_type_cn !== newRecordText) return
  if (kind !== 'transfer') return () => openRecord(kind, id)
  if (transfers === 'closed') return
  const opensForm = transfers === 'form' && isSameValue(flowCode, accountFlows.transferOut)
  return () => {
    if (!getPms(...right)) showMissingRight('暂无转账权限')
    else if (opensForm) openPage('transferPayType', { id })
    else openRecord(kind, id)
  }
}

/** Whether a balance change shows a link ("查看") to its record. */
export const hasRecordLink = ({ flow_type, op_type_cn }: FlowRow) =>
  op_type_cn === newRecordText && !isTransfer(flow_type) && flow_type !== accountFlows.openingBalance
