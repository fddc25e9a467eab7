import { onUnmounted, watch } from 'vue'
import { getTodayStartDate } from '@/common/dates'

const inputEvents = ['pointerdown', 'keydown', 'input']

/**
 * Updates the default date of a form that was left open overnight: when the user begins to fill in the form, it becomes today,
 * unless he has chosen another date. Call it once `form.date` has its default; without one it does nothing. `otherEntries`
 * returns whatever the user can enter besides the fields in `form`.
 */
export function useDefaultDate(form: { date: string }, otherEntries: () => unknown = () => undefined) {
  const defaultDate = form.date
  if (!defaultDate) return
  // Defaults that arrive later, such as the account, change the form, too. The user's changes follow a tap or a key.
  let hasUserInput = false
  const noteInput = () => (hasUserInput = true)
  const stopListening = () =>
    inputEvents.forEach((name) => document.removeEventListener(name, noteInput, true))
  for (const name of inputEvents) document.addEventListener(name, noteInput, true)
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
