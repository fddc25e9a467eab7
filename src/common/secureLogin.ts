import { UserServiceUrl } from '@/shared/services'
import { secureLoginModes } from '@/shared/users'
import { fingerprint } from '@/shell/device/fingerprint'
import { enterApp, openPage, usePage } from '@/shell/pages'
import { isSameValue } from './numbers'
import { type SavedAccount, savedAccounts } from './savedAccounts'
import { callService } from './serviceClient'
import { switchAccount } from './replaceSession'

/** What the page for the start code does with it (`digital_type` in its query). */
export const startCodeTasks = { check: 0, set: 1, change: 3 } as const

/** Which second steps of the sign-in are switched on (1) for an account: a 6-digit code, a fingerprint. */
export interface SecureSetting {
  is_command_password: number | string
  is_fingerprint_password: number | string
}

/** Returns the request fields with which `callService` acts for a saved account instead of the current user. */
export const sessionFieldsOf = ({ userId, encryptKey }: SavedAccount) => ({
  userId,
  encryptKey,
  book_id: undefined,
})

/**
 * Opens the page for the second step of the sign-in, a code or a fingerprint. Resolves with false if the account needs no
 * second step, else with true.
 * - `secureLoginMode`: the field `secure_login_mode` of the new session.
 * - `target`: the saved account to which the user switches. Leave it out when the app starts.
 */
export async function openSecureLogin(secureLoginMode: unknown, target?: SavedAccount) {
  const mode = Number(secureLoginMode)
  const account = target && { account: target.userId }
  const asksForFingerprint =
    mode === secureLoginModes.fingerprint || (mode === secureLoginModes.both && !(await fingerprintProblem()))
  const asksForCode = mode === secureLoginModes.code || mode === secureLoginModes.both
  if (asksForFingerprint) openPage('fingerprintLogin', { fingerprint_type: 0, ...account })
  else if (asksForCode) openPage('digitalPasswordLogin', { digital_type: startCodeTasks.check, ...account })
  return asksForFingerprint || asksForCode
}

/**
 * Returns what the two pages for the second step of the sign-in need. One page asks for a code, the other for a fingerprint.
 * - `loadSetting()`: resolves with the second steps that are switched on for the account.
 * - `completeSignIn()`: opens the app. Call it after the user has passed the second step.
 * - `target`: the saved account to which the user is switching, or undefined when the app starts.
 * - `targetFields`: request fields with which `callService` acts for `target`. Undefined without `target`.
 * - `query`: the page query for opening the other of the two pages. Undefined without `target`.
 */
export function useSecureLogin() {
  const { account } = usePage().query
  const target = account ? savedAccounts().find(({ userId }) => isSameValue(userId, account)) : undefined
  const targetFields = target && sessionFieldsOf(target)
  return {
    target,
    targetFields,
    query: target && { account },
    async loadSetting(): Promise<SecureSetting> {
      const reply = await callService(UserServiceUrl, 'GetSecureSetting', targetFields)
      return reply?.SecureSetting ?? { is_command_password: 0, is_fingerprint_password: 0 }
    },
    async completeSignIn() {
      const isSignedIn = !target || (await switchAccount(target))
      if (isSignedIn) enterApp()
    },
  }
}

/** Resolves with a message for the user if this device can't verify fingerprints, else with ''. */
export async function fingerprintProblem() {
  if (!(await fingerprint.supported())) return '此设备不支持指纹识别'
  if (!(await fingerprint.secured())) return '此设备未设置密码锁屏，无法使用指纹识别'
  if (!(await fingerprint.enrolled())) return '此设备未录入指纹，请到设置中开启'
  return ''
}
