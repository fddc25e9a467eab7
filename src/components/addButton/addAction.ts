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
 * Lets an empty list show the add button of the current page. Call it only on pages without `<AddButton>`, which does this
 * itself.
 * - `label` and `run`: text and action of the button in the list.
 * - Returns an object. While its `isShownInList` is true, an empty list shows the button. Hide the page's own button then.
 */
export function provideAddAction(label: () => string, run: () => unknown) {
  const page = usePage()
  const addAction = reactive({ label: computed(label), run, isShownInList: false })
  addActions.set(page, addAction)
  onUnmounted(() => addActions.delete(page))
  return addAction
}

/**
 * Gives the component of an empty list the add button of its page. While the list is visible, the page hides its own add
 * button.
 * - `emptyList`: template ref of the empty list.
 * - Returns a getter for the button's `label` and `run()`. The getter returns undefined if the page has no add button.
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
