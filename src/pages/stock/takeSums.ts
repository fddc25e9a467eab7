import { numFilterSix } from '@/common/numbers'
import type { GoodsLine } from '@/components/lines/mergeLines'

/** How much more of a product was counted than the books say; below 0 when it was less. */
export const differenceOf = ({ value_num, stock_count }: GoodsLine) =>
  numFilterSix((Number(value_num) || 0) - (Number(stock_count) || 0))

/** What a stock take has found beyond the books, what it lacks, and both together. */
export function takeSums(lines: GoodsLine[]) {
  const differences = lines.map(differenceOf)
  const sum = (of: number[]) => numFilterSix(of.reduce((total, each) => total + each, 0))
  return {
    gain: sum(differences.filter((each) => each > 0)),
    loss: sum(differences.filter((each) => each < 0)),
    total: sum(differences),
  }
}
