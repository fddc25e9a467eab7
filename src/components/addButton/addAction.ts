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
 * Registers what the add button of the current page does: `run` adds a record. `label` is a function, since the text may
 * depend on the current tab. Returns the action as a reactive object, whose `isShownInList` is true while an empty list
 * shows the button instead. `<AddButton>` calls this function itself. Call it only in the setup of a page with a button of
 * its own.
 */
export function provideAddAction(label: () => string, run: () => unknown) {
  const page = usePage()
  const addAction = reactive({ label: computed(label), run, isShownInList: false })
  addActions.set(page, addAction)
  onUnmounted(() => addActions.delete(page))
  return addAction
}

/**
 * Returns a function that gives the page's add action, with its `label` and `run()`, or undefined if the page has none. An
 * empty list shows this action as a button with a label. While `element`, the root of the list, is visible, the round add
 * button is hidden.
 */
export function useAddAction(element: Readonly<ShallowRef<HTMLElement | null>>) {
  const page = usePage()
  const setShown = (isShown: boolean) => {
    const addAction = addActions.get(page)
    if (addAction) addAction.isShownInList = isShown
  }
  const observer = new IntersectionObserver(([entry]) => setShown(entry!.isIntersecting))
  onMounted(() => {
    setShown(element.value!.offsetParent !== null)
    observer.observe(element.value!)
  })
  onBeforeUnmount(() => {
    observer.disconnect()
    setShown(false)
  })
  return () => addActions.get(page)
}
