import { nextTick, shallowRef, watch } from 'vue'
import { hasEnteredApp, livePages, pageStack, topPage } from './pages'

// Pages slide in from the right, and out to the right when they close. The browser animates snapshots of the screen (View
// Transitions), so a closed page can be removed at once. The styles of the animation are in App.vue.

const prefersReducedMotion = matchMedia('(prefers-reduced-motion: reduce)')
/** Whether the browser has already animated the change, such as after a swipe back. */
let isAnimatedByBrowser = false
addEventListener('popstate', (event) => (isAnimatedByBrowser = event.hasUAVisualTransition), true)

/**
 * Returns a ref to an object with the pages to render (`pages`) and the visible page (`top`). Opening and closing a page is
 * animated.
 */
export function useDisplayedPages() {
  const current = () => ({
    pages: livePages(),
    top: topPage(),
    stackSize: pageStack.length,
    hasEntered: hasEnteredApp(),
  })
  const displayed = shallowRef(current())

  watch(current, (next) => {
    const before = displayed.value
    // Switching tabs and the sign-in show another page, too, but without an animation.
    const opensOrClosesPage =
      before.top !== next.top && before.stackSize !== next.stackSize && before.hasEntered === next.hasEntered
    const isAnimated = opensOrClosesPage && !isAnimatedByBrowser && !prefersReducedMotion.matches
    isAnimatedByBrowser = false
    if (!isAnimated || !('startViewTransition' in document)) return void (displayed.value = next)
    document.documentElement.dataset.move = next.stackSize > before.stackSize ? 'on' : 'back'
    document.startViewTransition(() => {
      displayed.value = current() // the stack may have changed again since `next`
      return nextTick()
    })
  })
  return displayed
}
