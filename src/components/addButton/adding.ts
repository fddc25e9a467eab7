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

// What a page adds with its round button. An empty list offers that by name, and the round button steps aside.

interface Adding {
  label: string
  run: () => unknown
  /** An empty list in sight shows it. */
  taken: boolean
}
const offers = shallowReactive(new Map<Page, Adding>())

/** Says what the page adds, which may depend on its tab. */
export function offerAdding(label: () => string, run: () => unknown) {
  const page = usePage()
  const adding = reactive({ label: computed(label), run, taken: false })
  offers.set(page, adding)
  onUnmounted(() => offers.delete(page))
  return adding
}

/** What the page adds, if anything, for as long as the element is in sight. */
export function useAdding(element: Readonly<ShallowRef<HTMLElement | null>>) {
  const page = usePage()
  const take = (taken: boolean) => {
    const adding = offers.get(page)
    if (adding) adding.taken = taken
  }
  const watcher = new IntersectionObserver(([entry]) => take(entry!.isIntersecting))
  onMounted(() => {
    take(element.value!.offsetParent !== null)
    watcher.observe(element.value!)
  })
  onBeforeUnmount(() => {
    watcher.disconnect()
    take(false)
  })
  return () => offers.get(page)
}
