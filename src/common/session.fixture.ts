import { vi } from 'vitest'
import { storage } from '@/shell/storage'
import type { ModuleKey, Operation } from '@/shared/rights'

/** Replaces `localStorage` with an empty one. */
export function emptyStorage() {
  const values = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, value: string) => values.set(key, value),
    removeItem: (key: string) => values.delete(key),
    clear: () => values.clear(),
  })
}

/** Signs in a user who has only these permissions. */
export function signIn(grants: Partial<Record<ModuleKey, Operation>> = {}, fields = {}) {
  const permissions = Object.entries(grants).map(([module, operation]) => [module, { [operation]: 1 }])
  storage.set('UserInfo', {
    UserId: 7,
    UserType: 2,
    RoleValueList: [Object.fromEntries(permissions)],
    ...fields,
  })
}
