import { type Book, refuse } from '../../core'
import { unitsOf } from '../../records/goods/goodsLines'
import { type Product, product } from '../../records/goods/products'
import { renameUnits } from '../../records/making/boms'

/** Refuses units that documents couldn't tell apart, and lets whatever names a unit by its old name know the new one. */
export function keepMeasures(book: Book, saved: Product, old?: Product): void {
  const units = unitsOf(saved)
  for (const { unit, ratio } of units) {
    if (!(ratio > 0)) refuse(`[${saved.product_name}]的单位"${unit}"的换算倍数必须大于0`)
    // Documents know a unit by its name alone.
    if (units.some((other) => other.unit === unit && other.ratio !== ratio))
      refuse(`[${saved.product_name}]的单位"${unit}"重复,换算倍数必须一致`)
  }
  if (!old) return
  keepSmallest(book, saved, old)
  renameUnits(book, old, saved)
}

/** What lies there and stands in documents is counted in the smallest unit: another name for it is fine, another size is not. */
function keepSmallest(book: Book, saved: Product, old: Product): void {
  const larger = (of: Product, name: string) =>
    unitsOf(of).find(({ unit, ratio }) => unit === name && ratio !== 1)
  const before = larger(old, saved.unit)
  if (!(before || larger(saved, old.unit)) || !(old.opening.length || book.isInUse(product, old.id))) return
  if (before)
    refuse(
      `1${saved.unit}=${before.ratio}${old.unit},"${saved.unit}"不能作基本单位。常用的单位可以设为默认单位`,
    )
  refuse(
    `现有库存和单据都按"${old.unit}"计数,基本单位不能改为更小的"${saved.unit}"。请新增一个以"${saved.unit}"为基本单位的产品`,
  )
}
