import { type InjectionKey, inject, onUnmounted, provide, watch } from 'vue'
import { getTodayStartDate } from '@/common/dates'

const inputEvents = ['pointerdown', 'click', 'keydown', 'input']
const events = [...inputEvents, 'visibilitychange']
const keepDateKey: InjectionKey<() => void> = Symbol('keepDate')

/**
 * Keeps the default date of a new form at today, even if the form stays open overnight. Once the user has entered something
 * or confirmed a date, `form.date` no longer changes.
 * - Call it in the setup of the form, when `form.date` already contains the default date.
 * - `otherEntries`: returns what the user enters outside of `form`, such as `() => lines.rows`.
 */
export function useDefaultDate(form: { date: string }, otherEntries: () => unknown = () => undefined) {
  let defaultDate = form.date
  if (!defaultDate) return
  // Defaults that arrive later, such as the account, change the form, too. The user's changes follow a tap or a key.
  let hasUserInput = false
  let isUpdating = false

  function updateDate({ type }: Event) {
    hasUserInput ||= inputEvents.includes(type)
    isUpdating = true
    if (form.date === defaultDate) form.date = defaultDate = getTodayStartDate()
    isUpdating = false
  }
  for (const name of events) document.addEventListener(name, updateDate, true)

  function keepDate() {
    stopWatching()
    for (const name of events) document.removeEventListener(name, updateDate, true)
  }
  const stopWatching = watch(
    () => [form, otherEntries()],
    () => hasUserInput && !isUpdating && keepDate(),
    { deep: true, flush: 'sync' },
  )
  onUnmounted(keepDate)
  provide(keepDateKey, keepDate)
}

/** Returns a function that date rows call when the user has confirmed a date, even if it is the one that they showed. */
export const useKeepDate = () => inject(keepDateKey, () => {})
