import type { LineTexts } from '@/components/documents/lineTexts'

interface PackageItem {
  spec?: string
  unit: string
  sale_price?: number | string
}

/**
 * Returns the texts for a row with a product or service of a member's package: spec, unit, price and uses. `uses`
 * is how often the member can use the product or service.
 */
export const packageItemTexts = (
  { spec, unit, sale_price }: PackageItem,
  uses: number | string,
): LineTexts => ({
  about: [`规格: ${spec || '无'}`, `单位: ${unit}`],
  left: `单价: ${sale_price || 0}`,
  right: `次数: ${uses}`,
})
