import {
  computed,
  onBeforeUnmount,
  onMounted,
  onUnmounted,
  reactive,
  shallowReactive,
  type ShallowRef,
} from 'vue'
import { type Page, usePage } from '@/shell/pages'

// What the round add button of a page does. While an empty list is visible, it shows a button with a label instead.

interface AddAction {
  label: string
  run: () => unknown
  /** An empty list that is visible shows this action. The round button is hidden then. */
  isShownInList: boolean
}
const addActions = shallowReactive(new Map<Page, AddAction>())

/**
 * Registers the add button of the current page, so that an empty list can show it instead.
 * - Only pages without `<AddButton>` need this function.
 * - Returns an object whose `isShownInList` is true while an empty list shows the button. Hide the page's own button then.
 */
export function provideAddAction(label: () => string, run: () => unknown) {
  const page = usePage()
  const addAction = reactive({ label: computed(label), run, isShownInList: false })
  addActions.set(page, addAction)
  onUnmounted(() => addActions.delete(page))
  return addAction
}

/**
 * Returns a function that returns the page's add button, as `label` and `run()`. An empty list can then show this button
 * itself.
 * - `emptyList`: template ref of the empty list. While it is visible, the page hides its own add button.
 * - The returned function returns undefined if the page has no add button.
 */
export function useAddAction(emptyList: Readonly<ShallowRef<HTMLElement | null>>) {
  const page = usePage()
  const setShown = (isShown: boolean) => {
    const addAction = addActions.get(page)
    if (addAction) addAction.isShownInList = isShown
  }
  const observer = new IntersectionObserver(([entry]) => setShown(entry!.isIntersecting))
  onMounted(() => {
    setShown(emptyList.value!.offsetParent !== null)
    observer.observe(emptyList.value!)
  })
  onBeforeUnmount(() => {
    observer.disconnect()
    setShown(false)
  })
  return () => addActions.get(page)
}
