import { named, shown, statusText } from '../../books'
import type { Bill, Side } from './bills'

/** A bill as lists and its detail show it. */
export const shownBill = ({ kind, date, settled }: Side, bill: Bill) => ({
  ...shown(kind, bill),
  ...named(date, bill.date),
  ...named(settled, bill.relation_type === 1 || bill.settled_list.length ? 1 : 0),
  status: bill.audit_status,
  status_cn: statusText(bill),
  is_merge_parent: bill.paytype_list.length ? 1 : 0,
})
