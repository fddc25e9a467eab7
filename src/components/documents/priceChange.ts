import { numFilter } from '@/common/numbers'

/**
 * Returns the `text` for a price change, such as "增幅: + 0.2", and as `look` a CSS class: 'rise', 'fall' or ''. Changes of
 * less than a cent count as a rise or fall only with `isExact`.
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
