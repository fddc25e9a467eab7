import { topPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { Flag } from '@/shared/flagNames'
import { getGlobalUserInfo } from './session'

/**
 * A save that has had no reply yet. The phone stores it until the reply arrives. If that gets lost, the app can still ask the
 * service for the result, even after a reload or a restart.
 */
export interface PendingSave {
  /** The idempotency key that was sent with the save. */
  save_key: string
  userId: number
  /** Title of the page, and time of the save ("14:05"). They tell the user which save it was. */
  page: string
  time: string
  /** Reload flags to raise if the save turns out to have succeeded. */
  flags: Flag[]
}
const storageKey = 'open_saves'
/** Cached lists and figures, which the app can load again. They give way if the storage is too full for a pending save. */
const disposableKeys = [
  'incomeList',
  'spendList',
  'expendituretype',
  'incometype',
  'sponsor',
  'StatisticSummary',
  'vip_info',
]
const storedSaves = () => storage.get<PendingSave[]>(storageKey, []).filter((save) => save?.save_key)

/** Removes a save from the pending saves, because its result is known. `save_key` is the idempotency key of the save. */
export function forgetSave(save_key: string) {
  const others = storedSaves().filter((save) => save.save_key !== save_key)
  if (others.length) storage.set(storageKey, others)
  else storage.remove(storageKey)
}

/** Keys of the saves whose reply this window waits for. Each window also holds a lock named after the key (Web Locks). */
const awaitedKeys = new Set<string>()

/**
 * Stores a save as pending until its `reply` arrives. Call it when the save is sent. If the reply gets lost,
 * `findLostSaves()` returns the save.
 * - `save_key`: the idempotency key that was sent with the save.
 * - `flags`: the reload flags to raise if the save turns out to have succeeded.
 * - `reply`: a promise that is rejected if the reply gets lost.
 */
export function trackSave(save_key: string, flags: Flag[], reply: Promise<unknown>) {
  forgetSave(save_key) // an earlier try has the same key
  const userId = getGlobalUserInfo()!.UserId
  const time = new Date().toTimeString().slice(0, 5)
  const save: PendingSave = { save_key, userId, page: topPage()?.title ?? '', time, flags }
  storage.set(storageKey, [...storedSaves(), save], disposableKeys)

  awaitedKeys.add(save_key)
  const settled = reply
    .then(
      () => forgetSave(save_key),
      () => {}, // the save stays pending
    )
    .finally(() => awaitedKeys.delete(save_key))
  // The lock tells other windows that this window still waits for the reply.
  void navigator.locks?.request(save_key, () => settled)
}

/**
 * Returns the user's pending saves whose reply may be lost. This is a quick check before `findLostSaves()`: the result can
 * contain saves for which another window is still waiting.
 */
export function possiblyLostSaves(): PendingSave[] {
  const user = getGlobalUserInfo()?.UserId
  return storedSaves().filter(({ userId, save_key }) => userId === user && !awaitedKeys.has(save_key))
}

/** Returns the user's saves whose reply got lost: pending saves for which no window is waiting. */
export async function findLostSaves(): Promise<PendingSave[]> {
  const locks = await navigator.locks?.query()
  return possiblyLostSaves().filter(({ save_key }) => !locks?.held?.some(({ name }) => name === save_key))
}
