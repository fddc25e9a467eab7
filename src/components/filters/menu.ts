import { isSameValue } from '@/common/numbers'
import type { FilterMenu } from './filterBar.vue'

/** A menu with one question. Its first option asks for nothing. */
export const menu = (
  title: string,
  key: string,
  ...options: [value: number | string, label: string][]
): FilterMenu => ({
  title,
  groups: [{ key, options: options.map(([value, label]) => ({ value, label })) }],
})

/** What was chosen, as a request's fields: a question still at its first option is left out. */
export const chosenIn = (menus: FilterMenu[], answers: Record<string, number | string>) =>
  Object.fromEntries(
    menus
      .flatMap(({ groups }) => groups)
      .map(({ key, options }) => [
        key,
        isSameValue(answers[key] ?? options[0]?.value, options[0]?.value) ? undefined : answers[key],
      ]),
  )
