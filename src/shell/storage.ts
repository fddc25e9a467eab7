// The phone's key-value storage: JSON values by text key, kept across restarts. What it doesn't take, since it is full or
// switched off, this window remembers for as long as it is open.

const unkept = new Map<string, string>()
/** What this window has written last. */
const written = new Map<string, string>()

/** Undefined when the storage can't be used. */
function attempt<T>(step: (kept: Storage) => T): T | undefined {
  try {
    return step(localStorage)
  } catch {
    return undefined
  }
}

function parse(text: string | null | undefined): unknown {
  try {
    return JSON.parse(text ?? '""')
  } catch {
    return ''
  }
}
const sort = (value: unknown) => (Array.isArray(value) ? 'list' : value === null ? 'nothing' : typeof value)

const textOf = (key: string) => unkept.get(key) ?? attempt((kept) => kept.getItem(key))

/** The stored value; a missing key reads as ''. */
function get<T = any>(key: string): T | ''
/** The stored value; where it is missing or of another sort than this, this. */
function get<T extends object>(key: string, otherwise: T): T
function get(key: string, otherwise?: object) {
  const value = parse(textOf(key))
  return otherwise && sort(value) !== sort(otherwise) ? otherwise : value
}

function remove(key: string) {
  unkept.delete(key)
  attempt((kept) => kept.removeItem(key))
}

/** What the keys in `spare` hold can be had again after a new start: it makes room where there is none. */
function set(key: string, value: unknown, spare: readonly string[] = []) {
  const text = JSON.stringify(value ?? '')
  unkept.delete(key)
  written.set(key, text)
  const keep = () => attempt((kept) => (kept.setItem(key, text), true))
  if (attempt((kept) => kept.getItem(key)) === text) return
  if (keep() || spare.some((other) => makeRoom(other) && keep())) return
  attempt((kept) => kept.removeItem(key)) // an older value must not come back with the next start
  unkept.set(key, text)
}

function makeRoom(key: string) {
  const text = attempt((kept) => kept.getItem(key))
  if (!text) return false
  unkept.set(key, text)
  attempt((kept) => kept.removeItem(key))
  return true
}

const isOwn = (key: string) => written.get(key) === textOf(key)

export const storage = {
  get,
  set,
  remove,
  /** Whether what is stored was written by this window since it opened, and not by another one after that. */
  isOwn,
  /** What pages of this window hand each other, without what a form has left there that was cut off. */
  own: <T extends object>(key: string, otherwise: T) => (isOwn(key) ? get(key, otherwise) : otherwise),
  clear() {
    unkept.clear()
    attempt((kept) => kept.clear())
  },
}

/** Called with each value that another window stores, and with null for the key when it has emptied the storage. */
export const onOtherWindow = (step: (key: string | null, value: unknown) => void) =>
  globalThis.addEventListener?.('storage', ({ key, newValue }) => {
    for (const mine of [unkept, written])
      if (key === null) mine.clear()
      else mine.delete(key)
    step(key, parse(newValue))
  })
