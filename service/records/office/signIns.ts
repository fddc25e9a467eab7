import { int, defineKind, text } from '../../core'

/** The six digits that secure the start of the app, kept as a hash by the user who set them. */
export const startCode = defineKind('startCode', { hash: text }, { dataset: false })

/** A desktop's sign-in code that a user has scanned; `status`: 0 awaits the user's word, 1 approved, 2 refused. */
export const desktopSignIn = defineKind('desktopSignIn', { unique_id: text, status: int }, { dataset: false })

/** The number of a cancelled account: it opens no other. Kept outside every company. */
export const cancelledNumber = defineKind('cancelledNumber', { mobile: text }, { dataset: false })
