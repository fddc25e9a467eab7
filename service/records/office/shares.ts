import { int, defineKind, text } from '../../core'

/** The key with which whoever has a shared link may see one record. */
export const share = defineKind(
  'share',
  { share_type: int, data_id: int, share_key: text },
  { dataset: false },
)
