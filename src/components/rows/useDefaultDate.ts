import { type InjectionKey, inject, onUnmounted, provide, watch } from 'vue'
import { getTodayStartDate } from '@/common/dates'

const longAbsence = 3 * 3600_000
const events = ['pointerdown', 'click', 'keydown', 'input', 'visibilitychange']
const keepDateKey: InjectionKey<() => void> = Symbol('keepDate')

/**
 * Sets the default date of a new form to today if the user comes back to the form after hours. Once the user has entered
 * something or confirmed a date, `form.date` no longer changes.
 * - Call it in the setup of the form, when `form.date` already contains the default date.
 * - `otherEntries`: returns what the user enters outside of `form`, such as `() => lines.rows`.
 */
export function useDefaultDate(form: { date: string }, otherEntries: () => unknown = () => undefined) {
  if (!form.date) return
  let lastUsedAt = Date.now()
  /** True while an event is handled. Only then do the user's entries change the form. Defaults may arrive at any time. */
  let isHandlingEvent = false

  function handleEvent({ type }: Event) {
    if (Date.now() - lastUsedAt >= longAbsence) form.date = getTodayStartDate()
    lastUsedAt = Date.now()
    isHandlingEvent = type !== 'visibilitychange' // a phone may stop a hidden app before the timer runs
    setTimeout(() => (isHandlingEvent = false))
  }
  for (const name of events) addEventListener(name, handleEvent, true)

  function keepDate() {
    stopWatching()
    for (const name of events) removeEventListener(name, handleEvent, true)
  }
  const stopWatching = watch(
    () => [form, otherEntries()],
    () => isHandlingEvent && keepDate(),
    { deep: true, flush: 'sync' },
  )
  onUnmounted(keepDate)
  provide(keepDateKey, keepDate)
}

/** Returns a function that date rows call when the user has confirmed a date, even if it is the one that they showed. */
export const useKeepDate = () => inject(keepDateKey, () => {})
