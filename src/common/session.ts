import { storage } from '@/shell/storage'
import type { ModuleKey, Operation } from '@/shared/rights'
import { reviewAccount } from '@/shared/services'

/** Grants by module and operation; what it does not hold is refused. */
export type PermissionMap = Partial<Record<ModuleKey, Partial<Record<Operation, number | string>>>>

/** The sign-in state, stored whole as a service sent it. */
export interface SessionRecord {
  UserId: number
  encryptKey: string
  book_id: number
  book_name: string
  UserName: string
  /** 1: the company's administrator. */
  UserType: number | string
  CompanyName: string
  RoleName: string
  RoleValueList: PermissionMap[]
  /** The step that secures the next start: 0 none, 1 code, 2 fingerprint, 3 fingerprint or else code. */
  secure_login_mode: number | string
  [field: string]: unknown
}

// Storage is read on every call, so that a new session holds at once.

export function getGlobalUserInfo(): SessionRecord | null {
  const session = storage.get<SessionRecord | null>('UserInfo')
  return typeof session === 'object' ? session : null
}
export const getEncryptKey = () => getGlobalUserInfo()?.encryptKey ?? ''
export const getBookId = () => getGlobalUserInfo()?.book_id ?? ''

export const isAdministrator = (session = getGlobalUserInfo()) => Number(session?.UserType) === 1
/** The app is being reviewed for a store. */
export const isReview = (session = getGlobalUserInfo()) => session?.UserName === reviewAccount

/** 1 when the signed-in user may do this, else 0. */
export function getPms(module: ModuleKey, operation: Operation): 0 | 1 {
  const grants = getGlobalUserInfo()?.RoleValueList?.[0]
  return Number(grants?.[module]?.[operation]) === 1 ? 1 : 0
}
