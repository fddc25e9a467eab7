import { UserServiceUrl } from '@/shared/services'
import { fingerprint } from '@/shell/device/fingerprint'
import { enterApp, openPage, usePage } from '@/shell/pages'
import { isSameValue } from './numbers'
import { type SavedAccount, savedAccounts } from './savedAccounts'
import { callService } from './serviceClient'
import { switchAccount } from './replaceSession'

/** Which second steps of the sign-in are switched on (1) for an account: a 6-digit code, a fingerprint. */
export interface SecureSetting {
  is_command_password: number | string
  is_fingerprint_password: number | string
}

/** Returns the request fields with which `callService` makes a call for a saved account instead of the current user. */
export const sessionFieldsOf = ({ userId, encryptKey }: SavedAccount) => ({
  userId,
  encryptKey,
  book_id: undefined,
})

/**
 * Opens the page for the second step of the sign-in, which asks for a code or a fingerprint. Returns false if the account
 * needs no second step. `secureLoginMode` is the session's `secure_login_mode`. `target` is the saved account to which the
 * user switches; leave it out when the app starts.
 */
export async function openSecureLogin(secureLoginMode: unknown, target?: SavedAccount) {
  const mode = Number(secureLoginMode)
  const account = target && { account: target.userId }
  if (mode === 2 || (mode === 3 && !(await fingerprintProblem())))
    openPage('fingerprintLogin', { fingerprint_type: 0, ...account })
  else if (mode === 1 || mode === 3) openPage('digitalPasswordLogin', { digital_type: 0, ...account })
  else return false
  return true
}

/**
 * Returns what a page for the second step of the sign-in needs. `load()` loads which steps are switched on for the account.
 * Call `pass()` after the code or the fingerprint was right: it completes the sign-in. If the user is switching to a saved
 * account, `to` is this account, `keys` are its request fields, and `query` is for opening the page of the other step.
 */
export function useSecureLogin() {
  const { account } = usePage().query
  const to = account ? savedAccounts().find(({ userId }) => isSameValue(userId, account)) : undefined
  const keys = to && sessionFieldsOf(to)
  return {
    /** The saved account that the user switches to. Undefined when the app starts. */
    to,
    /** Request fields for this account. */
    keys,
    /** Query for opening the page of the other step instead. */
    query: to && { account },
    async load(): Promise<SecureSetting> {
      const reply = await callService(UserServiceUrl, 'GetSecureSetting', keys)
      return reply?.SecureSetting ?? { is_command_password: 0, is_fingerprint_password: 0 }
    },
    /** Completes the sign-in or the switch after the code or the fingerprint was right. */
    async pass() {
      if (!to || (await switchAccount(to))) enterApp()
    },
  }
}

/** Returns why this device can't verify fingerprints, as a text for the user, or '' if it can. */
export async function fingerprintProblem() {
  if (!(await fingerprint.supported())) return '此设备不支持指纹识别'
  if (!(await fingerprint.secured())) return '此设备未设置密码锁屏，无法使用指纹识别'
  if (!(await fingerprint.enrolled())) return '此设备未录入指纹，请到设置中开启'
  return ''
}
