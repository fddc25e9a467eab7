import { replaceSession } from '@/common/replaceSession'
import { restartAt } from '@/shell/pages'

/**
 * Signs the user out, removes all accounts from the phone, and opens the sign-in page. Call it after an account was deleted
 * or got a new login name.
 */
export function forgetAccountsAndSignIn() {
  replaceSession('signOut', { accountList: [] })
  restartAt('login')
}
