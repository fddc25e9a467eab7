import type { SessionRecord } from './session'
import { storage } from '@/shell/storage'

/** An account that the user switches to without typing its password. */
export interface SavedAccount {
  userId: number
  encryptKey: string
  loginName: string
  company_name: string
}

export const savedAccounts = (): SavedAccount[] => storage.get('accountList') || []

/** Keeps the account that has just signed in, once per login name. */
export function rememberAccount({ UserId, encryptKey, CompanyName }: SessionRecord, loginName: string) {
  const accounts = savedAccounts()
  if (accounts.some((account) => account.loginName === loginName)) return
  const account = { userId: UserId, encryptKey, loginName, company_name: CompanyName }
  storage.set('accountList', [...accounts, account])
}
