import { isSameValue } from '@/common/numbers'

/** A setting of a company or a book: a switch, or a choice if it has options. */
export interface Setting {
  field: string
  label: string
  note?: string
  options?: [value: number, label: string][]
  /** For two options: a tap on the selected one selects the other. */
  togglesOnTap?: boolean
  /** Belongs to the setting above it, and has no label. */
  joined?: boolean
  /** Values of a switch, if not 1 and 0. */
  on?: number
  off?: number
}
export interface SettingGroup {
  title?: string
  settings: Setting[]
}

/**
 * Returns the value of the option that is shown as selected: `value`, if an option has it. For any other `value`, returns
 * the second of two options, or undefined if there aren't exactly two.
 */
export function selectedOption(options: [value: number, label: string][], value: unknown) {
  const match = options.find(([optionValue]) => isSameValue(optionValue, value ?? ''))
  return (match ?? (options.length === 2 ? options[1] : undefined))?.[0]
}
