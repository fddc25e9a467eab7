import { int, defineKind, text } from '../../core'

/** A key that gives people outside the app access to one record through a shared link. */
export const share = defineKind(
  'share',
  { share_type: int, data_id: int, share_key: text },
  { dataset: false },
)
