import type { App } from '../app'

/** Adds products to the books of a test; gives their ids by name. */
export async function addGoods(app: App, goods: Record<string, Record<string, unknown>>) {
  const trees = await app.ask('CategoryService', 'GetMultiCategoryList', {
    category_type: 'producttype',
    unclassified: 1,
  })
  const { WarehouseList } = await app.ask('StockService', 'GetWarehouseList')
  const warehouse: number = WarehouseList[0].id
  const common = { category_id: trees.MultiCategoryList[0].category_id, unit: '个', sale_price: 10 }
  const ids: Record<string, number> = {}
  for (const [product_name, { stock = 0, ...fields }] of Object.entries(goods)) {
    const opening = { [`warehouse_stock_${warehouse}`]: stock }
    const saved = await app.ask('StockService', 'SaveProduct', {
      ...common,
      product_name,
      ...opening,
      ...fields,
    })
    ids[product_name] = saved.id
  }
  return { ids, warehouse }
}

/** A product with a second unit. */
export const boxed = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12, vice_unit_sale_price1: 100 }
