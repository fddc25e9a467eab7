import type { Book, Kind } from '../../core'
import { requiredApproval } from '../../core/approvals'

/**
 * Orders the two records of an offset. The first in the result must own the other, so that both are approved together. The
 * order stays as given, unless only the second record needs approval in this department and project.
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
