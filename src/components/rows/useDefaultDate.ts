import { onUnmounted, watch } from 'vue'
import { getTodayStartDate } from '@/common/dates'

const inputEvents = ['pointerdown', 'keydown', 'input']

/**
 * Keeps the default date of a form up to date: if the form was left open overnight, `form.date` becomes today when the user
 * begins to fill in the form, unless he has chosen another date. Call it after `form.date` has got its default; if it is
 * empty, nothing happens. `otherEntries` returns reactive values outside of `form` that the user can enter.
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
