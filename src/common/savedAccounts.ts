import type { SessionRecord } from './session'
import { storage } from '@/shell/storage'

/** An account that the user can switch to without its password. */
export interface SavedAccount {
  userId: number
  encryptKey: string
  loginName: string
  company_name: string
}

export const savedAccounts = (): SavedAccount[] => storage.get('accountList', [])

/**
 * Saves an account on this device, so that the user can switch to it later without a password. With `addsNew` false,
 * only updates an account that is already saved.
 */
export function rememberAccount(
  session: SessionRecord,
  loginName: string,
  { addsNew }: { addsNew: boolean },
): void {
  const { UserId: userId, encryptKey, CompanyName: company_name } = session
  const account = { userId, encryptKey, loginName, company_name }
  const accounts = savedAccounts()
  const savedIndex = accounts.findIndex((saved) => saved.loginName === loginName)
  if (savedIndex >= 0) accounts[savedIndex] = account
  else if (addsNew) accounts.push(account)
  else return
  storage.set('accountList', accounts)
}
