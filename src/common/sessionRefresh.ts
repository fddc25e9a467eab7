import { toast } from '@/shell/messages'
import { restartAt } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { loadForForms } from './companyRecords'
import type { Flag } from '@/shared/flagNames'
import { raise } from './flags'
import { type SavedAccount, rememberAccount, savedAccounts } from './savedAccounts'
import { ask } from './serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { type SessionRecord, getGlobalUserInfo } from './session'

// Every way out of a book or an account. The phone forgets what belongs to it, and the tabs, which live on, load anew.

const always: Flag[] = [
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
const ways = {
  toBook: ['syn_switch_book_one'],
  toAccount: ['switch_account', 'update_me_info'],
  out: ['update_me_info'],
} satisfies Record<string, Flag[]>

/**
 * Goes on with a session, or without one. The accounts that can be switched to stay, and so does what has become of a save
 * whose reply is still to come.
 */
export function refreshSession(
  way: keyof typeof ways,
  UserInfo?: SessionRecord,
  accountList: SavedAccount[] = savedAccounts(),
) {
  const open_saves = storage.get('open_saves')
  const fingerprint_key = storage.get('fingerprint_key') // the phone's own: without it each fingerprint makes another one
  const home_data_hide = storage.get('home_data_hide') // who hides the figures at the counter does so whoever signs in
  storage.clear()
  const kept = { UserInfo, accountList, open_saves, fingerprint_key, home_data_hide }
  for (const [key, value] of Object.entries(kept))
    if (value && (!Array.isArray(value) || value.length)) storage.set(key, value)
  raise(...always, ...ways[way])
  if (UserInfo) void loadForForms()
}

/** Leaves for the form on which one more account signs in. The one that is left can be switched back to. */
export function signInBeside() {
  const session = getGlobalUserInfo()
  if (session) rememberAccount(session, session.UserName, true)
  refreshSession('out')
  storage.set('account_is_save', 1)
  restartAt('login', { is_save: 1 })
}

/** The saved accounts but for the signed-in one. */
export function otherAccounts(): SavedAccount[] {
  const accounts = savedAccounts()
  const own = accounts.findIndex(({ loginName }) => loginName === getGlobalUserInfo()?.UserName)
  return accounts.filter((_, index) => index !== own)
}

/** Selects a book, or the current one anew. False when that was refused: then everything stays as it was. */
export async function switchBook(book_id: number | string, overlay = true): Promise<boolean> {
  const reply = await ask(UserServiceUrl, 'StartLogin', { book_id }, { overlay })
  if (!reply) return false
  if (Number(reply.UserInfo.book_id) !== Number(book_id)) {
    toast('该账本已被删除或暂无权限')
    return false
  }
  refreshSession('toBook', reply.UserInfo)
  return true
}

/** Goes on as another saved account, in the book that it was last used in. */
export async function switchAccount({ userId, encryptKey }: SavedAccount): Promise<boolean> {
  const fields = { userId, encryptKey, book_id: undefined }
  const reply = await ask(UserServiceUrl, 'StartLogin', fields, {
    overlay: true,
    failed: '登录异常,请检查网络并重试',
  })
  if (!reply) return false
  const { UserName, CompanyName } = reply.UserInfo
  const accounts = savedAccounts().map((account) =>
    account.loginName === UserName ? { ...account, company_name: CompanyName } : account,
  )
  refreshSession('toAccount', reply.UserInfo, accounts)
  return true
}
