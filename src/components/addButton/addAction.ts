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
 * Registers the label and the action of the current page's add button.
 * - `<AddButton>` calls this function itself. Call it only in a page with a button of its own.
 * - `isShownInList` of the result is true while an empty list shows the button. The page can then hide its own.
 */
export function provideAddAction(label: () => string, run: () => unknown) {
  const page = usePage()
  const addAction = reactive({ label: computed(label), run, isShownInList: false })
  addActions.set(page, addAction)
  onUnmounted(() => addActions.delete(page))
  return addAction
}

/**
 * Returns a function that returns the page's add action (`label` and `run()`), so that an empty list can show it as a
 * button. Without an add action, returns undefined. While `emptyList` is visible, the page's own add button is hidden.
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
