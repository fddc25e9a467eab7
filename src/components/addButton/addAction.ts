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
 * Registers the add action of the current page until the component is unmounted, and returns it as a reactive object.
 * `label` is a function, since the text may depend on the current tab. Call it in the setup of a component. `<AddButton>`
 * already does so.
 */
export function provideAddAction(label: () => string, run: () => unknown) {
  const page = usePage()
  const addAction = reactive({ label: computed(label), run, isShownInList: false })
  addActions.set(page, addAction)
  onUnmounted(() => addActions.delete(page))
  return addAction
}

/**
 * For a component that shows the page's add action as a button with a label. Returns a function that gives the action, or
 * undefined if the page has none. While `element` is visible, the round add button is hidden.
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
