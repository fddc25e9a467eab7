import { numFilter } from '@/common/numbers'

/** By how much a price has changed, and whether it has risen or fallen: `closely` also by less than a cent. */
export function changeOf({ old_price, new_price }: Record<string, any>, closely = false) {
  const exact = Number(new_price) - Number(old_price)
  const change = numFilter(exact)
  const way = closely ? exact : change
  return {
    text: `增幅: ${way > 0 ? '+ ' : ''}${change}`,
    look: way > 0 ? 'rise' : way < 0 ? 'fall' : '',
  }
}
