import { topPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { getGlobalUserInfo } from './session'

/**
 * A save that has had no reply yet. The phone keeps it, so that the app can ask what became of it when the reply gets
 * lost, also after a reload or a new start.
 */
export interface OpenSave {
  save_key: string
  userId: number
  /** By which the user knows it: the title of its page, and when it was sent. */
  page: string
  time: string
}
const key = 'open_saves'
const all = () => storage.get<OpenSave[]>(key, []).filter((save) => save?.save_key)

export function closeSave(save_key: string) {
  const others = all().filter((save) => save.save_key !== save_key)
  if (others.length) storage.set(key, others)
  else storage.remove(key)
}

/** Those whose reply this window waits for. Other windows hold a lock of that name. */
const awaited = new Set<string>()

/** Keeps a save in mind until its reply is there. */
export function keepSave(save_key: string, reply: Promise<unknown>) {
  closeSave(save_key)
  const save = { save_key, userId: getGlobalUserInfo()!.UserId, page: topPage()?.title ?? '' }
  storage.set(key, [...all(), { ...save, time: new Date().toTimeString().slice(0, 5) }])
  awaited.add(save_key)
  const over = reply
    .then(
      () => closeSave(save_key),
      () => {},
    )
    .finally(() => awaited.delete(save_key))
  void navigator.locks?.request(save_key, () => over)
}

/** The user's saves whose reply nobody waits for any more. */
export async function lostSaves(): Promise<OpenSave[]> {
  const user = getGlobalUserInfo()?.UserId
  const mine = all().filter(({ userId, save_key }) => userId === user && !awaited.has(save_key))
  const locks = mine.length ? await navigator.locks?.query() : undefined
  return mine.filter(({ save_key }) => !locks?.held?.some(({ name }) => name === save_key))
}
