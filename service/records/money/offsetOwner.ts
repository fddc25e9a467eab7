import type { Book, Kind } from '../../core'
import { startApproval } from '../../core/approvals'

/**
 * Returns the two records of an offset in the order in which they have to be saved: `[owner, owned]`. The first record is
 * the owner, unless only the second one needs approval.
 * - Save `owned` with `Book.replaceOwned`. It is then approved together with `owner`.
 * - `department_id` and `project_id`: those of the offset. The need for approval can depend on them.
 */
export function sortOwnerFirst<OffsetRecord extends { kind: Kind }>(
  book: Book,
  [first, second]: [OffsetRecord, OffsetRecord],
  { department_id, project_id }: Record<string, unknown>,
): [owner: OffsetRecord, owned: OffsetRecord] {
  const scope = { department_id: Number(department_id) || 0, project_id: Number(project_id) || 0 }
  const needsApproval = ({ kind }: OffsetRecord) => !!startApproval(book.withHiddenRecords, kind, scope)
  return !needsApproval(first) && needsApproval(second) ? [second, first] : [first, second]
}
