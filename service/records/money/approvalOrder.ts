import type { Book, Kind } from '../../core'
import { requiredApproval } from '../../core/approvals'

/**
 * Decides which of the two records of an offset owns the other, so that they are approved together: it comes first in the
 * result. That is the first one, unless only the second needs approval. The approvers depend on the department and project.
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
