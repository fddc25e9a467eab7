import { nextTick } from 'vue'
import { topPage } from '@/shell/pages'

/**
 * Shows which row of the form a refusal speaks of: the one whose name stands in it comes into sight and lights up, also
 * out of rows that are folded away.
 */
export async function pointOut(told: string): Promise<void> {
  await nextTick() // by then a row shows that the check itself has opened
  const page = globalThis.document?.getElementById(`foot-${topPage()?.id}`)?.parentElement
  const names = [...(page?.querySelectorAll<HTMLElement>('.van-cell__title') ?? [])]
  const row = names
    .find(({ textContent }) => {
      const name = textContent.replaceAll(/\s/g, '')
      return name.length > 1 && told.includes(name)
    })
    ?.closest<HTMLElement>('.van-cell')
  const fold = row?.offsetParent ? undefined : row?.closest('[data-folded]')?.previousElementSibling
  if (fold) {
    ;(fold as HTMLElement).click()
    await nextTick()
  }
  if (row) row.style.scrollMarginBottom = '96px' // clear of the toast
  row?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  row?.animate([{ backgroundColor: '#ffe0da' }, { backgroundColor: '#ffe0da' }, {}], 1600)
}
