import { onShow } from '@/shell/pages'
import { storage } from '@/shell/storage'
import type { Flag } from './flagNames'

// A page that changed data raises a flag; pages that show such data reload when they are shown again.
// Each reader remembers what it has seen, so that it misses nothing when another has reset the stored key.

const raised = new Map<Flag, number>()
const times = (flag: Flag) => raised.get(flag) ?? 0

export function raise(...flags: Flag[]) {
  for (const flag of flags) {
    storage.set(flag, 1)
    raised.set(flag, times(flag) + 1)
  }
}

/** True once after each time that the flag was raised. `keep` leaves the stored key for pages below. */
export function flagReader(flag: Flag, keep = false) {
  let seen = times(flag)
  return () => {
    const news = times(flag) !== seen
    seen = times(flag)
    if (news && !keep) storage.set(flag, 0)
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
