import { type Ref, watchEffect } from 'vue'
import type { Page, PageName } from './pages'

/**
 * Gives the phone's status bar the colour that the page in front has at its upper edge. `headerColours` names the CSS variable
 * for pages with a header of their own; all others have the colour of the bar.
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
