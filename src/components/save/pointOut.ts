import { topPage } from '@/shell/pages'

/** Shows which row of the form a refusal speaks of: the one whose name stands in it comes into sight and lights up. */
export function pointOut(told: string): void {
  const page = globalThis.document?.getElementById(`foot-${topPage()?.id}`)?.parentElement
  const names = [...(page?.querySelectorAll<HTMLElement>('.van-cell__title') ?? [])]
  const row = names
    .find(({ textContent }) => {
      const name = textContent.replaceAll(/\s/g, '')
      return name.length > 1 && told.includes(name)
    })
    ?.closest('.van-cell')
  row?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  row?.animate([{ backgroundColor: '#ffe0da' }, { backgroundColor: '#ffe0da' }, {}], 1600)
}
