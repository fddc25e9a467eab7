import { documentTypes, type DocumentType } from '@/shared/documents'
import { stockFlows } from '@/shared/stock'
import { type RecordKind, openRecord } from '@/common/recordPages'

/** The fields of a stock movement that refer to its source. */
interface StockMovement {
  relation_type: number
  /** 0 if the user can't open the source. */
  relation_id: number
}

/** Kind of the source by `relation_type`, with the query for its page. Other types have no source that can be opened. */
const sourceKinds: Record<number, [kind: RecordKind, sort?: { op_type: DocumentType }]> = {
  [stockFlows.opening]: ['product'],
  [stockFlows.purchase]: ['purchase'],
  [stockFlows.purchaseReturn]: ['purchase', { op_type: documentTypes.return }],
  [stockFlows.sale]: ['sales'],
  [stockFlows.saleReturn]: ['sales', { op_type: documentTypes.return }],
  [stockFlows.transferIn]: ['allocation'],
  [stockFlows.transferOut]: ['allocation'],
  [stockFlows.takeGain]: ['stockTake'],
  [stockFlows.takeLoss]: ['stockTake'],
}

/**
 * Returns a function that opens the record that caused a stock movement, such as a sale. Returns undefined if there is
 * nothing to open.
 */
export function sourceRecordOpener({ relation_type, relation_id }: StockMovement): (() => void) | undefined {
  const [kind, query] = sourceKinds[relation_type] ?? []
  if (!kind || !relation_id) return
  return () => openRecord(kind, relation_id, query)
}
