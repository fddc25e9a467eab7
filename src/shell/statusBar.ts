import { type Ref, watchEffect } from 'vue'
import type { Page, PageName } from './pages'

/**
 * Keeps the phone's status bar in the colour of the upper edge of the page in front (`displayed.top`). `headerColours`
 * contains CSS variables by page name, such as `{ me: '--dawn' }`, for pages with a header of their own.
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
