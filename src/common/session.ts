import { storage } from '@/shell/storage'
import type { ModuleKey, Operation } from '@/shared/rights'
import { reviewAccount } from '@/shared/services'
import { userTypes } from '@/shared/users'

/** Permissions by module and operation: 1 if granted. Whatever is missing is refused. */
export type PermissionMap = Partial<Record<ModuleKey, Partial<Record<Operation, number | string>>>>

/** The session, stored as the service has sent it. */
export interface SessionRecord {
  UserId: number
  encryptKey: string
  book_id: number
  book_name: string
  UserName: string
  /** 1 for the administrator of the company. */
  UserType: number | string
  CompanyName: string
  RoleName: string
  RoleValueList: PermissionMap[]
  /** Second step when the app starts: 0 none, 1 code, 2 fingerprint, 3 fingerprint or, if the phone has none, code. */
  secure_login_mode: number | string
  [field: string]: unknown
}

// These functions read the storage at each call, so that a new session takes effect at once.

/** Returns the current session, or null if no user is signed in. */
export function getGlobalUserInfo(): SessionRecord | null {
  const session = storage.get<SessionRecord | null>('UserInfo')
  return typeof session === 'object' ? session : null
}
export const getEncryptKey = () => getGlobalUserInfo()?.encryptKey ?? ''
export const getBookId = () => getGlobalUserInfo()?.book_id ?? ''

export const isAdministrator = (session = getGlobalUserInfo()) =>
  Number(session?.UserType) === userTypes.administrator
/** Whether the user reviews the app for an app store. */
export const isReviewAccount = (session = getGlobalUserInfo()) => session?.UserName === reviewAccount

/** Returns 1 if the user has the right to an operation of a module, else 0: `getPms('payment_account', 'add')`. */
export function getPms(module: ModuleKey, operation: Operation): 0 | 1 {
  const grants = getGlobalUserInfo()?.RoleValueList?.[0]
  return Number(grants?.[module]?.[operation]) === 1 ? 1 : 0
}
