import { toast } from '@/shell/messages'
import { restartAt } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { loadFormSettings } from './companyCache'
import type { Flag } from '@/shared/flagNames'
import { raiseReloadFlags } from './flags'
import { type SavedAccount, rememberAccount, savedAccounts } from './savedAccounts'
import { callService } from './serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { type SessionRecord, getGlobalUserInfo } from './session'

// Switching books or accounts, and signing out. The phone deletes the cached data of the former book or account, and reload
// flags make the tab pages load again.

/** Reload flags that are raised at each change of the session. */
const commonFlags: Flag[] = [
  'sync_statistic_summary',
  'sync_company_vip_info',
  'sync_index_type',
  'sync_index_home_module',
  'sync_income_bill',
  'sync_spend_bill',
  'sync_income_select_tag',
  'sync_spend_select_tag',
  'sync_more_function',
  'sync_more_bar',
  'sync_custom_data',
]
/** Further reload flags, by what changes: the book, the account, or no user is signed in any more. */
const flagsByChange = {
  toBook: ['syn_switch_book_one'],
  toAccount: ['switch_account', 'update_me_info'],
  signOut: ['update_me_info'],
} satisfies Record<string, Flag[]>

/**
 * Stores a new session on the phone, or signs the user out. Deletes all cached data, and makes the tab pages load again.
 * Opens no page: the caller does that afterwards.
 * - `change`: 'toBook' for another book, 'toAccount' for another account, 'signOut' to sign out
 * - `UserInfo`: the new session. Leave it out to sign out.
 * - `accountList`: a new list of saved accounts. By default, the list stays.
 */
export function replaceSession(
  change: keyof typeof flagsByChange,
  {
    UserInfo,
    accountList = savedAccounts(),
  }: { UserInfo?: SessionRecord; accountList?: SavedAccount[] } = {},
) {
  // Saves without a reply: when their user signs in again, he still gets to know the result.
  const open_saves = storage.get('open_saves')
  // This credential belongs to the phone. Without its id, the next fingerprint would create another one.
  const fingerprint_key = storage.get('fingerprint_key')
  // Figures that are hidden from customers at the counter stay hidden for the next user.
  const home_data_hide = storage.get('home_data_hide')
  storage.clear()

  const keptValues = { UserInfo, accountList, open_saves, fingerprint_key, home_data_hide }
  for (const [key, value] of Object.entries(keptValues)) {
    const isEmpty = !value || (Array.isArray(value) && !value.length)
    if (!isEmpty) storage.set(key, value)
  }
  raiseReloadFlags(...commonFlags, ...flagsByChange[change])
  if (UserInfo) void loadFormSettings()
}

/** Signs the user out and opens the sign-in page for another account. The user can switch back later without a password. */
export function signInToAnotherAccount() {
  const session = getGlobalUserInfo()
  if (session) rememberAccount(session, session.UserName, { addsNew: true })
  replaceSession('signOut')
  storage.set('account_is_save', 1)
  restartAt('login', { is_save: 1 })
}

/** Returns the saved accounts without the one that is signed in. */
export function otherAccounts(): SavedAccount[] {
  const accounts = savedAccounts()
  const current = accounts.findIndex(({ loginName }) => loginName === getGlobalUserInfo()?.UserName)
  return accounts.filter((_, index) => index !== current)
}

/**
 * Switches to another account book, or loads the current book again. Returns false if that fails; the user then gets a
 * message. Opens no page: the caller does that after a success.
 * - `overlay`: whether to show the loading overlay during the call.
 */
export async function switchBook(book_id: number | string, { overlay = true } = {}): Promise<boolean> {
  const reply = await callService(UserServiceUrl, 'StartLogin', { book_id }, { overlay })
  if (!reply) return false
  if (Number(reply.UserInfo.book_id) !== Number(book_id)) {
    toast('该账本已被删除或暂无权限')
    return false
  }
  replaceSession('toBook', { UserInfo: reply.UserInfo })
  return true
}

/**
 * Signs in with a saved account, without a password, in the book that this account used last. Returns false if that fails;
 * the user then gets a message. Opens no page: the caller does that after a success.
 */
export async function switchAccount({ userId, encryptKey }: SavedAccount): Promise<boolean> {
  // Without an id, the service selects the book that the account used last.
  const fields = { userId, encryptKey, book_id: undefined }
  const reply = await callService(UserServiceUrl, 'StartLogin', fields, {
    overlay: true,
    failed: '登录异常,请检查网络并重试',
  })
  if (!reply) return false
  const { UserName, CompanyName } = reply.UserInfo
  const accountList = savedAccounts().map((account) =>
    account.loginName === UserName ? { ...account, company_name: CompanyName } : account,
  )
  replaceSession('toAccount', { UserInfo: reply.UserInfo, accountList })
  return true
}
