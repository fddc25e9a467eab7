import { isSameValue } from '@/common/numbers'

/** One of a company's or a book's settings: on or off, or a choice where it has options. */
export interface Setting {
  field: string
  label: string
  note?: string
  options?: [value: number, label: string][]
  /** Of two options a tap on the chosen one takes the other. */
  flips?: boolean
  /** Goes with the setting above it, and shows no label of its own. */
  joined?: boolean
  /** What a switch stands for, where that isn't 1 and 0. */
  on?: number
  off?: number
}
export interface SettingGroup {
  title?: string
  settings: Setting[]
}

/** Which option shows: of two the second also stands for whatever isn't the first. */
export function chosenOf(options: [value: number, label: string][], value: unknown) {
  const chosen = options.find(([each]) => isSameValue(each, value ?? ''))
  return (chosen ?? (options.length === 2 ? options[1] : undefined))?.[0]
}
