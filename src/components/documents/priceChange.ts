import { numFilter } from '@/common/numbers'

/**
 * Returns the text and the CSS class for a price change.
 * - `text`: the difference, such as "增幅: + 0.2".
 * - `look`: the class 'rise', 'fall' or ''. Changes of less than a cent give '', unless `isExact` is set.
 */
export function formatPriceChange({ old_price, new_price }: Record<string, any>, isExact = false) {
  const exact = Number(new_price) - Number(old_price)
  const change = numFilter(exact)
  const difference = isExact ? exact : change
  return {
    text: `增幅: ${difference > 0 ? '+ ' : ''}${change}`,
    look: difference > 0 ? 'rise' : difference < 0 ? 'fall' : '',
  }
}
