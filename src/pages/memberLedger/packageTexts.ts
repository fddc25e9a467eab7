import type { LineTexts } from '@/components/documents/lineTexts'

interface PackageItem {
  spec?: string
  unit: string
  sale_price?: number | string
}

/** Returns the texts of a row for a product or service in a package. `uses`: how often the package can be used for it. */
export const packageItemTexts = (
  { spec, unit, sale_price }: PackageItem,
  uses: number | string,
): LineTexts => ({
  about: [`规格: ${spec || '无'}`, `单位: ${unit}`],
  left: `单价: ${sale_price || 0}`,
  right: `次数: ${uses}`,
})
