// The phone's key-value storage: JSON values by text key, kept across restarts.
export const storage = {
  /** The stored value; a missing key reads as ''. */
  get<T = any>(key: string): T | '' {
    const text = localStorage.getItem(key)
    if (text === null) return ''
    try {
      return JSON.parse(text) as T
    } catch {
      return ''
    }
  },
  set(key: string, value: unknown) {
    localStorage.setItem(key, JSON.stringify(value ?? ''))
  },
  remove(key: string) {
    localStorage.removeItem(key)
  },
  clear() {
    localStorage.clear()
  },
}
