import type { Book, Kind } from '../../core'
import { startApproval } from '../../core/approvals'

/**
 * Returns the two records of an offset in the order in which to save them. Save the second as owned by the first, so that
 * both are approved together. The order is swapped if only the second record needs approval.
 */
export function orderByApproval<OffsetRecord extends { kind: Kind }>(
  book: Book,
  [first, second]: [OffsetRecord, OffsetRecord],
  { department_id, project_id }: Record<string, unknown>,
): [OffsetRecord, OffsetRecord] {
  const scope = { department_id: Number(department_id) || 0, project_id: Number(project_id) || 0 }
  const needsApproval = ({ kind }: OffsetRecord) => !!startApproval(book.unrestricted, kind, scope)
  return !needsApproval(first) && needsApproval(second) ? [second, first] : [first, second]
}
