import { topPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { Flag } from '@/shared/flagNames'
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
  /** The reload flags that its success raises. */
  flags: Flag[]
}
const key = 'open_saves'
/** What lists and the home tab load again: it gives way to a save, of which nobody else could tell. */
const spare = [
  'incomeList',
  'spendList',
  'expendituretype',
  'incometype',
  'sponsor',
  'StatisticSummary',
  'vip_info',
]
const all = () => storage.get<OpenSave[]>(key, []).filter((save) => save?.save_key)

export function closeSave(save_key: string) {
  const others = all().filter((save) => save.save_key !== save_key)
  if (others.length) storage.set(key, others)
  else storage.remove(key)
}

/** Those whose reply this window waits for. Other windows hold a lock of that name. */
const awaited = new Set<string>()

/** Keeps a save in mind until its reply is there. */
export function keepSave(save_key: string, flags: Flag[], reply: Promise<unknown>) {
  closeSave(save_key)
  const userId = getGlobalUserInfo()!.UserId
  const time = new Date().toTimeString().slice(0, 5)
  const save: OpenSave = { save_key, userId, page: topPage()?.title ?? '', time, flags }
  storage.set(key, [...all(), save], spare)
  awaited.add(save_key)
  const over = reply
    .then(
      () => closeSave(save_key),
      () => {},
    )
    .finally(() => awaited.delete(save_key))
  void navigator.locks?.request(save_key, () => over)
}

/** The user's saves whose reply this window doesn't wait for. */
export function openSaves(): OpenSave[] {
  const user = getGlobalUserInfo()?.UserId
  return all().filter(({ userId, save_key }) => userId === user && !awaited.has(save_key))
}

/** Those for which no other window waits either. */
export async function lostSaves(): Promise<OpenSave[]> {
  const locks = await navigator.locks?.query()
  return openSaves().filter(({ save_key }) => !locks?.held?.some(({ name }) => name === save_key))
}
