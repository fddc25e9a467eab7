/** A record as a list reply delivers it; rows only read it. */
export type ListRecord = Record<string, any>

type Look = 'awaiting' | 'rejected' | 'approved'
export interface State {
  text: string
  look: Look
}

const looks: Record<string, Look> = { 0: 'awaiting', 1: 'awaiting', 2: 'rejected', 3: 'approved' }

// The text of a state is the service's own; its code only picks the look. Unknown codes show nothing.
const state = (text: string, look?: Look): State | undefined => (text && look ? { text, look } : undefined)

/** An income or expense bill. */
export const billState = ({ status, status_cn }: ListRecord) => state(status_cn, looks[status])

/** An advance payment, or a shareholder's bill: what neither waits nor is approved counts as rejected. */
export const prepayState = ({ status, status_cn }: ListRecord) =>
  state(status_cn, status === 1 || status === 3 ? looks[status] : 'rejected')

/** An expense claim, whose 0 is no state yet. */
export const claimState = ({ audit_status, audit_status_cn }: ListRecord) =>
  state(audit_status_cn, audit_status === 0 ? undefined : looks[audit_status])

/** A debt: whether it is settled. */
export const debtState = ({ status }: ListRecord) =>
  status === 1 ? state('待处理', 'awaiting') : state(status === 2 ? '已处理' : '', 'approved')

/** What a bill is for. One that was paid in parts has a category in each of them. */
export function categoryOf({ category_name, paytype_list }: ListRecord): string {
  const names = new Set((paytype_list as ListRecord[] | undefined)?.map((part) => part.category_name))
  return category_name || [...names].filter(Boolean).join('、') || '未分类'
}

export const remarkText = (remark: unknown) => `备注: ${remark || '暂无备注'}`
