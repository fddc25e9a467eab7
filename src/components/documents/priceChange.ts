import { roundToCents } from '@/common/numbers'

/**
 * Returns the text and the CSS class for a price change.
 * - `text`: the difference, such as "增幅: + 0.2".
 * - `look`: the class 'rise', 'fall' or ''. Changes of less than a cent give '', unless `isExact` is set.
 */
export function formatPriceChange({ old_price, new_price }: Record<string, any>, { isExact = false } = {}) {
  const exactChange = Number(new_price) - Number(old_price)
  const roundedChange = roundToCents(exactChange)
  const change = isExact ? exactChange : roundedChange
  if (change > 0) return { text: `增幅: + ${roundedChange}`, look: 'rise' }
  return { text: `增幅: ${roundedChange}`, look: change < 0 ? 'fall' : '' }
}
