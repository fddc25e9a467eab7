import type { Book, Kind } from '../../core'
import { startApproval } from '../../core/approvals'

/**
 * Returns the two records of an offset as `[owner, owned]`. Save the owner first, and the other record with `Book.setOwned`:
 * it is then approved together with its owner.
 * - The owner is the first record, unless only the second one needs approval.
 * - The last parameter contains the department and project of the offset. The approvers depend on them.
 */
export function sortOwnerFirst<OffsetRecord extends { kind: Kind }>(
  book: Book,
  [first, second]: [OffsetRecord, OffsetRecord],
  { department_id, project_id }: Record<string, unknown>,
): [owner: OffsetRecord, owned: OffsetRecord] {
  const scope = { department_id: Number(department_id) || 0, project_id: Number(project_id) || 0 }
  const needsApproval = ({ kind }: OffsetRecord) => !!startApproval(book.unrestricted, kind, scope)
  return !needsApproval(first) && needsApproval(second) ? [second, first] : [first, second]
}
