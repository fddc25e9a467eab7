import { auditStatuses } from '@/shared/approvals'
import { debtStatuses } from '@/shared/debts'

/** A record in the reply of a list. */
export type ListRecord = Record<string, any>

type StateClass = 'awaiting' | 'rejected' | 'approved'
/** The state of a record, as `<StateMark>` shows it: a text, and the CSS class for its colour and icon. */
export interface RecordState {
  text: string
  className: StateClass
}

/** By the approval status of a record. */
const stateClasses: Record<string, StateClass> = {
  [auditStatuses.draft]: 'awaiting',
  [auditStatuses.pending]: 'awaiting',
  [auditStatuses.rejected]: 'rejected',
  [auditStatuses.approved]: 'approved',
}

// The text comes from the service. An unknown status is not shown.
const createState = (text: string, className?: StateClass): RecordState | undefined =>
  text && className ? { text, className } : undefined

/** Returns the approval state of an income or expense bill, or undefined if there is none to show. */
export const billState = ({ status, status_cn }: ListRecord) => createState(status_cn, stateClasses[status])

/** Returns the approval state of an advance payment or a shareholder's bill. Drafts are shown as rejected, too. */
export const prepayState = ({ status, status_cn }: ListRecord) =>
  createState(
    status_cn,
    status === auditStatuses.pending || status === auditStatuses.approved ? stateClasses[status] : 'rejected',
  )

/** Returns the approval state of an expense claim, or undefined for a draft. */
export const claimState = ({ audit_status, audit_status_cn }: ListRecord) =>
  createState(audit_status_cn, audit_status === auditStatuses.draft ? undefined : stateClasses[audit_status])

/** Returns whether a receivable or payable is settled, as a state to show. */
export const debtState = ({ status }: ListRecord) =>
  status === debtStatuses.open
    ? createState('待处理', 'awaiting')
    : createState(status === debtStatuses.settled ? '已处理' : '', 'approved')

/**
 * Returns the name of a bill's category, or 未分类 (none). If the parts of a payment have different categories, their names are
 * joined with 、.
 */
export function billCategoryName({ category_name, paytype_list }: ListRecord): string {
  const names = new Set((paytype_list as ListRecord[] | undefined)?.map((payment) => payment.category_name))
  return category_name || [...names].filter(Boolean).join('、') || '未分类'
}

/** Returns the line of a row that shows the remark, also if it is empty. */
export const remarkText = (remark: unknown) => `备注: ${remark || '暂无备注'}`
