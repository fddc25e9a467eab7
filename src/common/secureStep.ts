import { UserServiceUrl } from '@/shared/services'
import { fingerprint } from '@/shell/device/fingerprint'
import { enter, openPage, usePage } from '@/shell/pages'
import { same } from './numbers'
import { type SavedAccount, savedAccounts } from './savedAccounts'
import { ask } from './serviceClient'
import { switchAccount } from './sessionRefresh'

/** The steps that secure the way into an account, each on (1) or off. */
export interface SecureSetting {
  is_command_password: number | string
  is_fingerprint_password: number | string
}

/** A saved account asks for itself, whoever is signed in. */
export const keysOf = ({ userId, encryptKey }: SavedAccount) => ({ userId, encryptKey, book_id: undefined })

/**
 * Opens the step that secures an account, as its session record asks for it; false when there is none. At the start that
 * is the signed-in one, else the saved one that the user changes to.
 */
export async function openSecureStep(mode: unknown, to?: SavedAccount) {
  const way = Number(mode)
  const account = to && { account: to.userId }
  if (way === 2 || (way === 3 && !(await fingerprintTrouble())))
    openPage('fingerprintLogin', { fingerprint_type: 0, ...account })
  else if (way === 1 || way === 3) openPage('digitalPasswordLogin', { digital_type: 0, ...account })
  else return false
  return true
}

/** What such a step has to know: whose it is, and where it leads. The phone goes on as another account only behind it. */
export function useSecureStep() {
  const { account } = usePage().query
  const to = account ? savedAccounts().find(({ userId }) => same(userId, account)) : undefined
  const keys = to && keysOf(to)
  return {
    to,
    keys,
    /** For the other step, which may take the place of this one. */
    query: to && { account },
    async load(): Promise<SecureSetting> {
      const reply = await ask(UserServiceUrl, 'GetSecureSetting', keys)
      return reply?.SecureSetting ?? { is_command_password: 0, is_fingerprint_password: 0 }
    },
    async pass() {
      if (!to || (await switchAccount(to))) enter()
    },
  }
}

/** Why this device cannot ask for a fingerprint; '' when it can. */
export async function fingerprintTrouble() {
  if (!(await fingerprint.supported())) return '此设备不支持指纹识别'
  if (!(await fingerprint.secured())) return '此设备未设置密码锁屏，无法使用指纹识别'
  if (!(await fingerprint.enrolled())) return '此设备未录入指纹，请到设置中开启'
  return ''
}
