// Key-value storage on the phone (localStorage). Values are stored as JSON and survive restarts. If the storage is full or
// switched off, a value stays in memory until this window closes.

/** Values that the storage didn't accept. */
const inMemory = new Map<string, string>()
/** What this window wrote last under each key. */
const written = new Map<string, string>()

/** Runs a step on the storage. Returns undefined if the storage can't be used or refuses the step. */
function tryStorage<T>(step: (stored: Storage) => T): T | undefined {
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
const typeName = (value: unknown) => (Array.isArray(value) ? 'array' : value === null ? 'null' : typeof value)

const readText = (key: string) => inMemory.get(key) ?? tryStorage((stored) => stored.getItem(key))

/** Returns the stored value, or '' if there is none. */
function get<T = any>(key: string): T | ''
/** Returns the stored value, or `fallback` if there is none or one of another type (array, object). */
function get<T extends object>(key: string, fallback: T): T
function get(key: string, fallback?: object) {
  const value = parse(readText(key))
  return fallback && typeName(value) !== typeName(fallback) ? fallback : value
}

function remove(key: string) {
  inMemory.delete(key)
  tryStorage((stored) => stored.removeItem(key))
}

/** Stores a value. If the storage is full, the values of `disposableKeys` make room: the app can load them again. */
function set(key: string, value: unknown, disposableKeys: readonly string[] = []) {
  const text = JSON.stringify(value ?? '')
  inMemory.delete(key)
  written.set(key, text)
  const isUnchanged = tryStorage((stored) => stored.getItem(key)) === text
  if (isUnchanged) return

  const tryToStore = () =>
    tryStorage((stored) => {
      stored.setItem(key, text)
      return true
    })
  if (tryToStore()) return
  for (const disposableKey of disposableKeys) {
    const hasMadeRoom = moveToMemory(disposableKey)
    if (hasMadeRoom && tryToStore()) return
  }
  tryStorage((stored) => stored.removeItem(key)) // else the old value would be back after a restart
  inMemory.set(key, text)
}

/** Frees the storage that a value takes. Returns false if there is no such value. */
function moveToMemory(key: string) {
  const text = tryStorage((stored) => stored.getItem(key))
  if (!text) return false
  inMemory.set(key, text)
  tryStorage((stored) => stored.removeItem(key))
  return true
}

const isFromThisWindow = (key: string) => written.get(key) === readText(key)

export const storage = {
  get,
  set,
  remove,
  /** Whether this window wrote the current value, since it was opened. */
  isFromThisWindow,
  /**
   * Returns a value that another page of this window has left, else `fallback`. Ignores values of other windows, and of forms
   * that were open when the app was closed.
   */
  getFromThisWindow: <T extends object>(key: string, fallback: T) =>
    isFromThisWindow(key) ? get(key, fallback) : fallback,
  clear() {
    inMemory.clear()
    tryStorage((stored) => stored.clear())
  },
}

/**
 * Runs `handler` whenever another window changes the storage, until this window closes. `handler` gets the storage key and
 * the new value. The key is null if the other window has cleared the whole storage.
 */
export const onOtherWindowChange = (handler: (key: string | null, value: unknown) => void): void =>
  globalThis.addEventListener?.('storage', ({ key, newValue }) => {
    for (const values of [inMemory, written])
      if (key === null) values.clear()
      else values.delete(key)
    handler(key, parse(newValue))
  })
