import { type Ref, watchEffect } from 'vue'
import type { Page, PageName } from './pages'

/**
 * Keeps the phone's status bar in the header colour of the visible page. Call it once, when the app starts.
 * - `displayed`: the result of `useDisplayedPages()`.
 * - `headerColours`: CSS variables of the pages with a special header colour, such as `{ me: '--dawn' }`.
 */
export function colourStatusBar(
  displayed: Ref<{ top?: Page }>,
  headerColours: Partial<Record<PageName, string>>,
) {
  const meta = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')!
  const tokens = getComputedStyle(document.documentElement)
  watchEffect(() => {
    const name = displayed.value.top?.name
    meta.content = tokens.getPropertyValue((name && headerColours[name]) ?? '--card').trim()
  })
}
