import { numFilter } from '@/common/numbers'

/** By how much a price has changed, and whether it has risen or fallen. */
export function changeOf({ old_price, new_price }: Record<string, any>) {
  const change = numFilter(Number(new_price) - Number(old_price))
  return {
    text: `增幅: ${change > 0 ? '+ ' : ''}${change}`,
    look: change > 0 ? 'rise' : change < 0 ? 'fall' : '',
  }
}
