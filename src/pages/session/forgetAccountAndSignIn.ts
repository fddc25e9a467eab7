import { replaceSession } from '@/common/replaceSession'
import { restartAt } from '@/shell/pages'

/**
 * Signs the user out, removes all accounts stored on the phone, and opens the sign-in page. For accounts that were deleted
 * or have a new login name.
 */
export function forgetAccountAndSignIn() {
  replaceSession('out', undefined, [])
  restartAt('login')
}
