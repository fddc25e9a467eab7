import { onUnmounted, watch } from 'vue'
import { getTodayStartDate } from '@/common/dates'

const inputEvents = ['pointerdown', 'keydown', 'input']

/**
 * Updates the default date of a form that was left open overnight. When the user begins to fill in the form, `form.date`
 * becomes today. A date that the user has chosen stays.
 * - Call it when `form.date` contains the default date.
 * - `otherEntries`: returns what the user enters outside of `form`, such as `() => lines.rows`.
 */
export function useDefaultDate(form: { date: string }, otherEntries: () => unknown = () => undefined) {
  const defaultDate = form.date
  if (!defaultDate) return
  // Defaults that arrive later, such as the account, change the form, too. The user's changes follow a tap or a key.
  let hasUserInput = false
  const markInput = () => (hasUserInput = true)
  const stopListening = () =>
    inputEvents.forEach((name) => document.removeEventListener(name, markInput, true))
  for (const name of inputEvents) document.addEventListener(name, markInput, true)
  onUnmounted(stopListening)

  const stopWatching = watch(
    () => [form, otherEntries()],
    () => {
      if (!hasUserInput) return
      stopWatching()
      stopListening()
      if (form.date === defaultDate) form.date = getTodayStartDate()
    },
    { deep: true },
  )
}
