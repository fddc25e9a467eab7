import { type Book, refuse } from '../../core'
import { productUnits } from '../../records/goods/goodsLines'
import { type Product, product } from '../../records/goods/products'
import { updateRenamedUnits } from '../../records/production/boms'

/**
 * Checks the units of a saved product, and updates records that use a renamed unit. Call it after each save. `oldProduct` is
 * the product before the save; omit it for a new product. Refuses:
 * - a ratio of 0 or less
 * - two units with the same name but different ratios
 * - another base unit for a product in use, such as boxes instead of pieces. A new name for the same unit is allowed.
 */
export function checkAndRenameUnits(book: Book, saved: Product, oldProduct?: Product): void {
  const units = productUnits(saved)
  for (const { unit, ratio } of units) {
    if (!(ratio > 0)) refuse(`[${saved.product_name}]的单位"${unit}"的换算倍数必须大于0`)
    // Documents refer to a unit only by its name.
    if (units.some((other) => other.unit === unit && other.ratio !== ratio))
      refuse(`[${saved.product_name}]的单位"${unit}"重复,换算倍数必须一致`)
  }
  if (!oldProduct) return
  requireSameBaseUnit(book, saved, oldProduct)
  updateRenamedUnits(book, oldProduct, saved)
}

/**
 * Refuses a base unit of another size if there are stock or documents, since these are counted in base units. A new name for
 * the same unit is allowed.
 */
function requireSameBaseUnit(book: Book, saved: Product, old: Product): void {
  const findLargerUnit = (product: Product, name: string) =>
    productUnits(product).find(({ unit, ratio }) => unit === name && ratio !== 1)
  const formerLargerUnit = findLargerUnit(old, saved.unit)
  const hasSameSize = !formerLargerUnit && !findLargerUnit(saved, old.unit)
  if (hasSameSize) return
  const isInUse = old.opening.length > 0 || book.isInUse(product, old.id)
  if (!isInUse) return

  if (formerLargerUnit)
    refuse(
      `1${saved.unit}=${formerLargerUnit.ratio}${old.unit},"${saved.unit}"不能作基本单位。常用的单位可以设为默认单位`,
    )
  refuse(
    `现有库存和单据都按"${old.unit}"计数,基本单位不能改为更小的"${saved.unit}"。请新增一个以"${saved.unit}"为基本单位的产品`,
  )
}
