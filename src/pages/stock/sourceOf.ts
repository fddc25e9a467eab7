import { type RecordKind, openRecord } from '@/common/recordPages'

/** A movement of goods, by the record that it comes from. */
interface Moved {
  relation_type: number
  /** 0 where its user may not open it. */
  relation_id: number
}

/** The kind of record behind each code, and of which sort it is. Some kinds of movement have none to show. */
const sources: Record<number, [kind: RecordKind, sort?: { op_type: 2 }]> = {
  1: ['product'],
  2: ['purchase'],
  3: ['purchase', { op_type: 2 }],
  4: ['sales'],
  5: ['sales', { op_type: 2 }],
  8: ['allocation'],
  9: ['allocation'],
  10: ['stockTake'],
  11: ['stockTake'],
}

/** What opens the record that has moved goods. */
export function sourceOf({ relation_type, relation_id }: Moved): (() => void) | undefined {
  const [kind, sort] = sources[relation_type] ?? []
  if (!kind || !relation_id) return
  return () => openRecord(kind, relation_id, sort)
}
