import { nextTick } from 'vue'
import { topPage } from '@/shell/pages'

/** Refusals and rows call some things by two names. */
const plain = (name: string) =>
  name
    .replaceAll(/[\s:：]/g, '')
    .replaceAll('日期', '时间')
    .replaceAll('类别', '分类')

/** The names of a row: its title, or what a block that is no cell gives as `data-row`: `金额 收款账户`. */
const namesOf = ({ dataset, textContent }: HTMLElement) =>
  (dataset.row?.split(' ') ?? [textContent]).map(plain).filter(({ length }) => length > 1)

/**
 * How much of a refusal is about a row. The longest name in it counts: `手续费金额` speaks of no other amount. Else a row is
 * meant by its last word, as `消费金额` is by `输入金额不能为0`.
 */
const meant = (told: string) => (row: HTMLElement) =>
  Math.max(
    0,
    ...namesOf(row).map((name) =>
      told.includes(name) ? name.length : Number(told.includes(name.slice(-2))),
    ),
  )

/**
 * Shows which row of the form a refusal speaks of: the one whose name stands in it comes into sight and lights up, also
 * out of rows that are folded away.
 */
export async function pointOut(told: string): Promise<void> {
  await nextTick() // by then a row shows that the check itself has opened
  const page = globalThis.document?.getElementById(`foot-${topPage()?.id}`)?.parentElement
  const titles = [...(page?.querySelectorAll<HTMLElement>('.van-cell__title, [data-row]') ?? [])]
  const fits = titles.map(meant(plain(told)))
  const best = Math.max(0, ...fits)
  const row = titles[best ? fits.indexOf(best) : -1]?.closest<HTMLElement>('.van-cell, [data-row]')
  const fold = row?.offsetParent ? undefined : row?.closest('[data-folded]')?.previousElementSibling
  if (fold) {
    ;(fold as HTMLElement).click()
    await nextTick()
  }
  if (row) row.style.scrollMarginBottom = '96px' // clear of the toast
  row?.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  row?.animate([{ backgroundColor: '#ffe0da' }, { backgroundColor: '#ffe0da' }, {}], 1600)
}
