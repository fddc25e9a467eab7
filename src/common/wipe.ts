import { storage } from '@/shell/storage'
import type { Flag } from './flagNames'
import { raise } from './flags'

/**
 * Empties the phone's storage, as signing out and switching book or company do: what is kept is written back,
 * then the flags tell the pages that live on.
 */
export function wipeStorage(kept: Record<string, unknown>, flags: Flag[]) {
  storage.clear()
  for (const [key, value] of Object.entries(kept)) storage.set(key, value)
  raise(...flags)
}
