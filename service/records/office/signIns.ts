import { int, defineKind, text } from '../../core'

/** Hash of the six-digit code that a user has to enter when the app starts. */
export const startCode = defineKind('startCode', { hash: text }, { dataset: false })

/** A desktop's sign-in code that a user has scanned. `status`: 0 waiting for the user's decision, 1 approved, 2 refused. */
export const desktopSignIn = defineKind('desktopSignIn', { unique_id: text, status: int }, { dataset: false })

/** Mobile number of a deleted account. It can't register again. Belongs to no company. */
export const cancelledNumber = defineKind('cancelledNumber', { mobile: text }, { dataset: false })
