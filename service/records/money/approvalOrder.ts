import type { Book, Kind } from '../../core'
import { requiredApproval } from '../../core/approvals'

/**
 * Decides which of the two records of an offset owns the other, and returns the owner first. The owned record is approved
 * together with its owner. So the order is swapped if only the second record needs approval in this department and project.
 */
export function orderByApproval<OffsetRecord extends { kind: Kind }>(
  book: Book,
  [first, second]: [OffsetRecord, OffsetRecord],
  { department_id, project_id }: Record<string, unknown>,
): [OffsetRecord, OffsetRecord] {
  const scope = { department_id: Number(department_id) || 0, project_id: Number(project_id) || 0 }
  const needsApproval = ({ kind }: OffsetRecord) => !!requiredApproval(book.unrestricted, kind, scope)
  return !needsApproval(first) && needsApproval(second) ? [second, first] : [first, second]
}
