import { nextTick } from 'vue'
import { topPage } from '@/shell/pages'

/** Messages and labels use two words for some things, so that both are reduced to one. */
const normalizeName = (name: string) =>
  name
    .replaceAll(/[\s:：]/g, '')
    .replaceAll('日期', '时间')
    .replaceAll('类别', '分类')

/** Returns the names of a row: its label, or the names in `data-row`, such as `金额 收款账户`, of an element that is no cell. */
const rowNames = ({ dataset, textContent }: HTMLElement) =>
  (dataset.row?.split(' ') ?? [textContent]).map(normalizeName).filter(({ length }) => length > 1)

/**
 * Returns how long the part of the message is that names the row. So `手续费金额` wins over `金额`. If no name is contained in
 * full, the last two characters of a name count as a match of 1: `输入金额不能为0` belongs to `消费金额`.
 */
const matchLength = (message: string) => (row: HTMLElement) =>
  Math.max(
    0,
    ...rowNames(row).map((name) =>
      message.includes(name) ? name.length : Number(message.includes(name.slice(-2))),
    ),
  )

/**
 * Scrolls to the form row that an error message names, and highlights the row for a moment. Does nothing if no row matches.
 */
export async function highlightInvalidRow(message: string): Promise<void> {
  await nextTick() // rows that the check itself has made visible are rendered by then
  const row = findNamedRow(message)
  if (!row) return
  const isFolded = !row.offsetParent
  const unfoldButton = isFolded && row.closest('[data-folded]')?.previousElementSibling
  if (unfoldButton) {
    ;(unfoldButton as HTMLElement).click()
    await nextTick()
  }
  row.style.scrollMarginBottom = '96px' // keeps the row above the toast
  row.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
  row.animate([{ backgroundColor: '#ffe0da' }, { backgroundColor: '#ffe0da' }, {}], 1600)
}

/** Finds the row of the current page whose name appears in the message. If several do, the longest name wins. */
function findNamedRow(message: string): HTMLElement | undefined {
  const pageElement = globalThis.document?.getElementById(`foot-${topPage()?.id}`)?.parentElement
  const labels = [...(pageElement?.querySelectorAll<HTMLElement>('.van-cell__title, [data-row]') ?? [])]
  const matches = labels.map(matchLength(normalizeName(message)))
  const longest = Math.max(0, ...matches)
  const label = longest ? labels[matches.indexOf(longest)] : undefined
  return label?.closest<HTMLElement>('.van-cell, [data-row]') ?? undefined
}
