import { code, kind, text } from '../../books'

/** The six digits that secure the start of the app, kept as a hash by the user who set them. */
export const startCode = kind('startCode', { hash: text }, { data: false })

/** A desktop's sign-in code that a user has scanned; `status`: 0 awaits the user's word, 1 approved, 2 refused. */
export const desktopSignIn = kind('desktopSignIn', { unique_id: text, status: code }, { data: false })

/** The number of a cancelled account: it opens no other. Kept outside every company. */
export const cancelledNumber = kind('cancelledNumber', { mobile: text }, { data: false })
