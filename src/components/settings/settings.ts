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
 * Returns the value of the option to show as selected:
 * - `value`, if an option has this value
 * - otherwise the value of the second option, if there are two options
 * - otherwise undefined
 */
export function selectedOptionValue(options: [value: number, label: string][], value: unknown) {
  const match = options.find(([optionValue]) => isSameValue(optionValue, value ?? ''))
  return (match ?? (options.length === 2 ? options[1] : undefined))?.[0]
}
