import { type Ref, watchEffect } from 'vue'
import type { Page, PageName } from './pages'

/**
 * Gives the phone's status bar the header colour of the page in front. `headerColours` contains the CSS variables of pages
 * with a header of their own: `{ me: '--dawn' }`.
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
