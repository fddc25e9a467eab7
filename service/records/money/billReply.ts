import { billRelationTypes } from '../../../src/shared/bills'
import { type Context, canOpen } from '../../actions'
import { type Kind, type StoredRecord, kinds, fieldNamed, toReply, approvalStatusReply } from '../../core'
import type { Bill, BillSide } from './bills'

/** Builds the reply fields of a bill, for lists and for its detail page. */
export const toBillReply = ({ kind, dateField, settledField }: BillSide, bill: Bill) => ({
  ...toReply(kind, bill),
  ...fieldNamed(dateField, bill.date),
  ...fieldNamed(
    settledField,
    bill.relation_type === billRelationTypes.debt || bill.settled_list.length ? 1 : 0,
  ),
  ...approvalStatusReply(bill),
  is_merge_parent: bill.paytype_list.length ? 1 : 0,
})

/** Returns '1' if the user may open the record from which a bill or debt was made, else '0'. */
export function canOpenSource(context: Context, { relation_id }: Pick<Bill, 'relation_id'>): '0' | '1' {
  const { book } = context
  const [found] = book.query<{ kind: string }>('select kind from records where id = @id and book = @book', {
    id: relation_id,
  })
  const kind = found && kinds.get(found.kind)!
  const source = kind && book.find(kind, relation_id, { includeDeleted: true })
  return source && canOpen(context, kind, source) ? '1' : '0'
}

/**
 * Returns `[row]` if the user may see the related `record`, else `[]`. Use it for related records on the detail page of a
 * bill or debt. If the user may see the record only in lists, the row's `id` becomes 0, so that the page shows no link.
 */
export function relatedRowIfVisible<Row extends { id: number }>(
  context: Context,
  kind: Kind,
  record: StoredRecord<any>,
  row: Row,
): Row[] {
  if (canOpen(context, kind, record)) return [row]
  return context.hasRight(`${context.book.moduleOf(kind, record)}.show`) ? [{ ...row, id: 0 }] : []
}
