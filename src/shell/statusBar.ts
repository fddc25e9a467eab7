import { type Ref, watchEffect } from 'vue'
import type { Page, PageName } from './pages'

/**
 * The phone's status bar goes on in the colour that the page in front has at its upper edge: that of the bar, or of the head
 * that a page draws itself.
 */
export function colourStatusBar(screen: Ref<{ top?: Page }>, heads: Partial<Record<PageName, string>>) {
  const bar = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')!
  const tokens = getComputedStyle(document.documentElement)
  watchEffect(() => {
    const name = screen.value.top?.name
    bar.content = tokens.getPropertyValue((name && heads[name]) ?? '--card').trim()
  })
}
