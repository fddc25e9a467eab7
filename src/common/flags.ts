import { onShow, rerunShowHooks, topPage, usePage, type Page } from '@/shell/pages'
import { onOtherWindowChange, storage } from '@/shell/storage'
import type { Flag } from '@/shared/flagNames'

// Reload flags. A page that has changed data raises a flag, and pages with such data reload when they are shown again. A
// flag is a key of the storage with the value 1. Readers reset that value. So this window also counts how often each flag
// was raised, and a reader misses nothing when another one was faster.

const raiseCounts = new Map<string, number>()
/** Flags that are stored as 1 and counted already. If a flag is stored as 1 but not in here, it has just been raised. */
const countedFlags = new Set<string>()

function countRaise(flag: string) {
  countedFlags.add(flag)
  raiseCounts.set(flag, (raiseCounts.get(flag) ?? 0) + 1)
}

/** Returns how often a flag was raised. Counts it first if another window has raised it without a notification so far. */
function raiseCount(flag: Flag) {
  const isRaised = Number(storage.get(flag)) === 1
  if (isRaised && !countedFlags.has(flag)) countRaise(flag)
  if (!isRaised) countedFlags.delete(flag)
  return raiseCounts.get(flag) ?? 0
}

/** Raises reload flags: pages that watch one of the flags load their data again when they are next shown. */
export function raiseReloadFlags(...flags: Flag[]) {
  for (const flag of flags) {
    storage.remove(flag) // the browser notifies other windows only if the value changes
    storage.set(flag, 1)
    countRaise(flag)
  }
}

/**
 * Resets reload flags in the storage. Pages that are already open still reload for what has changed until now, even if
 * another window has raised the flag a moment ago, and this window hasn't been notified yet.
 */
export function resetReloadFlags(...flags: Flag[]) {
  for (const flag of flags) {
    raiseCount(flag)
    countedFlags.delete(flag)
    storage.set(flag, 0)
  }
}

/** The flags that each page reads. */
const flagsOfPages = new WeakMap<Page, Set<string>>()

let timer = 0
onOtherWindowChange((key, value) => {
  if (key === null) return countedFlags.clear()
  countedFlags.delete(key)
  if (value !== 1) return
  countRaise(key)
  const page = topPage()
  if (!page || !flagsOfPages.get(page)?.has(key)) return
  clearTimeout(timer) // several flags come at once: reload only once
  timer = window.setTimeout(rerunShowHooks, 100)
})

/**
 * Returns a function that returns whether a reload flag was raised since its last call. The first call covers the time since
 * the page was opened.
 * - `keepFlag`: leaves the flag at 1 in the storage instead of resetting it to 0. The returned function works the same.
 */
export function useReloadFlag(flag: Flag, { keepFlag = false } = {}) {
  const page = usePage()
  flagsOfPages.set(page, (flagsOfPages.get(page) ?? new Set()).add(flag))
  let lastCount = raiseCount(flag)
  return () => {
    const count = raiseCount(flag)
    const wasRaised = count !== lastCount
    lastCount = count
    if (!keepFlag && countedFlags.delete(flag)) storage.set(flag, 0)
    return wasRaised
  }
}

type Flags = Flag | Flag[]

/**
 * Runs `step` when the page is shown again, if one of the reload flags was raised meanwhile.
 * - `keepFlags`: leaves the flags at 1 in the storage instead of resetting them to 0. `step` runs at the same times.
 */
export function onReloadFlag(flags: Flags, step: () => unknown, { keepFlags = false } = {}) {
  const readers = [flags].flat().map((flag) => useReloadFlag(flag, { keepFlag: keepFlags }))
  onShow(() => {
    const raisedFlags = readers.filter((wasRaised) => wasRaised()) // calls all of them, since each also resets its flag
    if (raisedFlags.length) void step()
  })
}
