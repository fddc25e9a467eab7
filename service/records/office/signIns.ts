import { int, defineKind, text } from '../../core'

/** Hash of the six-digit code that a user has to enter when the app starts. */
export const startCode = defineKind('startCode', { hash: text }, { dataset: false })

/** The user's decision about a desktop that wants to sign in (`status`). */
export const desktopSignInStatuses = { waiting: 0, approved: 1, refused: 2 } as const
/** A desktop's sign-in code that a user has scanned. */
export const desktopSignIn = defineKind('desktopSignIn', { unique_id: text, status: int }, { dataset: false })

/** Mobile number of a deleted account. It can't register again. Belongs to no company. */
export const cancelledNumber = defineKind('cancelledNumber', { mobile: text }, { dataset: false })
