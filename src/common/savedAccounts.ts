import type { SessionRecord } from './session'
import { storage } from '@/shell/storage'

/** An account that the user switches to without typing its password. */
export interface SavedAccount {
  userId: number
  encryptKey: string
  loginName: string
  company_name: string
}

export const savedAccounts = (): SavedAccount[] => storage.get('accountList', [])

/**
 * Keeps the account that has just signed in, once per login name: a new one only when asked to, a kept one always,
 * since its key ends with its password.
 */
export function rememberAccount(session: SessionRecord, loginName: string, add: boolean) {
  const { UserId: userId, encryptKey, CompanyName: company_name } = session
  const account = { userId, encryptKey, loginName, company_name }
  const accounts = savedAccounts()
  const place = accounts.findIndex((kept) => kept.loginName === loginName)
  if (place < 0 && !add) return
  accounts[place < 0 ? accounts.length : place] = account
  storage.set('accountList', accounts)
}
