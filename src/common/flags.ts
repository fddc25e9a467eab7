import { onShow, showAgain, topPage, usePage, type Page } from '@/shell/pages'
import { onOtherWindow, storage } from '@/shell/storage'
import type { Flag } from '@/shared/flagNames'

// A page that changed data raises a flag; pages that show such data reload when they are shown again.
// Each reader remembers what it has seen, so that it misses nothing when another has reset the stored key.

const raised = new Map<string, number>()
/** The keys that are known to stand at 1. One that stands there and isn't known is news, whoever has written it. */
const standing = new Set<string>()

function note(flag: string) {
  standing.add(flag)
  raised.set(flag, (raised.get(flag) ?? 0) + 1)
}

function times(flag: Flag) {
  const stands = Number(storage.get(flag)) === 1
  if (stands && !standing.has(flag)) note(flag)
  if (!stands) standing.delete(flag)
  return raised.get(flag) ?? 0
}

export function raise(...flags: Flag[]) {
  for (const flag of flags) {
    storage.remove(flag) // other windows are told only of what changes
    storage.set(flag, 1)
    note(flag)
  }
}

/** The flags that pages read. */
const readBy = new WeakMap<Page, Set<string>>()

let soon = 0
onOtherWindow((key, value) => {
  if (key === null) return standing.clear()
  standing.delete(key)
  if (value !== 1) return
  note(key)
  const front = topPage()
  if (!front || !readBy.get(front)?.has(key)) return
  clearTimeout(soon) // flags come in groups
  soon = window.setTimeout(showAgain, 100)
})

/** True once after each time that the flag was raised. `keep` leaves the stored key for pages below. */
export function flagReader(flag: Flag, keep = false) {
  const page = usePage()
  readBy.set(page, (readBy.get(page) ?? new Set()).add(flag))
  let seen = times(flag)
  return () => {
    const now = times(flag)
    const news = now !== seen
    seen = now
    if (!keep && standing.delete(flag)) storage.set(flag, 0)
    return news
  }
}

type Flags = Flag | Flag[]

/** Runs the step when the page is shown again and one of the flags has been raised meanwhile. */
export function onFlag(flags: Flags, step: () => unknown, { keep = false } = {}) {
  const readers = [flags].flat().map((flag) => flagReader(flag, keep))
  onShow(() => {
    if (readers.map((read) => read()).some(Boolean)) void step()
  })
}
