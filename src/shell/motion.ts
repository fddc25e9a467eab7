import { nextTick, shallowRef, watch } from 'vue'
import { isInside, livePages, stack, topPage } from './pages'

// A page comes in from the right and leaves to it. The browser draws that from pictures of the screen before and after,
// so nothing of a page has to live on for it; App.vue says how it looks.

const still = matchMedia('(prefers-reduced-motion: reduce)')
/** The browser has moved the page itself, under the user's finger. */
let moved = false
addEventListener('popstate', (event) => (moved = event.hasUAVisualTransition), true)

/** The pages as they are on the screen: `top` is the one that shows. */
export function useScreen() {
  const now = () => ({ pages: livePages(), top: topPage(), height: stack.length, inside: isInside() })
  const screen = shallowRef(now())

  watch(now, (next) => {
    const { top: before, height, inside } = screen.value
    const moves = before !== next.top && height !== next.height && inside === next.inside
    const draws = moves && !moved && !still.matches
    moved = false
    if (!draws || !('startViewTransition' in document)) return void (screen.value = next)
    document.documentElement.dataset.move = next.height > height ? 'on' : 'back'
    document.startViewTransition(() => {
      screen.value = now() // there may have been more changes
      return nextTick()
    })
  })
  return screen
}
