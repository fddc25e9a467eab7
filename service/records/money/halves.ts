import type { Book, Kind } from '../../core'
import { requiredApproval } from '../../core/approvals'

/**
 * What sets two balances off books two records, of which one belongs to the other: it waits, stands and falls with it. The
 * first comes first, unless the second alone has approvers.
 */
export function inOrderOfApproval<Half extends { kind: Kind }>(
  book: Book,
  [first, second]: [Half, Half],
  { department_id, project_id }: Record<string, unknown>,
): [Half, Half] {
  const chooser = { department_id: Number(department_id) || 0, project_id: Number(project_id) || 0 }
  const asks = ({ kind }: Half) => !!requiredApproval(book.unrestricted, kind, chooser)
  return !asks(first) && asks(second) ? [second, first] : [first, second]
}
