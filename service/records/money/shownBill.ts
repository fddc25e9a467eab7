import { type Context, canOpen } from '../../actions'
import { type Kind, type StoredRecord, kinds, fieldNamed, toReply, approvalStatusText } from '../../core'
import type { Bill, Side } from './bills'

/** A bill as lists and its detail show it. */
export const shownBill = ({ kind, date, settled }: Side, bill: Bill) => ({
  ...toReply(kind, bill),
  ...fieldNamed(date, bill.date),
  ...fieldNamed(settled, bill.relation_type === 1 || bill.settled_list.length ? 1 : 0),
  status: bill.audit_status,
  status_cn: approvalStatusText(bill),
  is_merge_parent: bill.paytype_list.length ? 1 : 0,
})

/** Whether a reader may open the record that a bill or a debt was made from. Its id he gets in any case: forms send it back. */
export function viewsSource(context: Context, { relation_id }: Pick<Bill, 'relation_id'>): '0' | '1' {
  const { book } = context
  const [found] = book.query<{ kind: string }>('select kind from records where id = @id and book = @book', {
    id: relation_id,
  })
  const kind = found && kinds.get(found.kind)!
  const source = kind && book.find(kind, relation_id, true)
  return source && canOpen(context, kind, source) ? '1' : '0'
}

/**
 * A row that the page of a bill or a debt has for another one that its reader sees: told to whoever reads the list of such,
 * and with the id that leads to it where its own page lets him in.
 */
export function besideIt<Row extends { id: number }>(
  context: Context,
  kind: Kind,
  record: StoredRecord<any>,
  row: Row,
): Row[] {
  if (canOpen(context, kind, record)) return [row]
  return context.hasRight(`${context.book.moduleOf(kind, record)}.show`) ? [{ ...row, id: 0 }] : []
}
