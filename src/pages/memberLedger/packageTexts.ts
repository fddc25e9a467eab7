import type { LineTexts } from '@/components/documents/lineTexts'

interface Item {
  spec?: string
  unit: string
  sale_price?: number | string
}

/** What a package is good for: one of its items, and how many uses of it. */
export const itemTexts = ({ spec, unit, sale_price }: Item, uses: number | string): LineTexts => ({
  about: [`规格: ${spec || '无'}`, `单位: ${unit}`],
  left: `单价: ${sale_price || 0}`,
  right: `次数: ${uses}`,
})
