import { code, kind, text } from '../../books'

/** The key with which whoever has a shared link may see one record. */
export const share = kind('share', { share_type: code, data_id: code, share_key: text }, { data: false })
