import { type App, button, pickDay } from '../app'
import { addGoods } from '../products/goods'

/** Returns the id of the first counterparty whose name contains the keyword. */
export async function findCounterpartyId(app: App, keyword: string): Promise<number> {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword })
  return CustomerList[0].id
}

const sides = {
  sales: { save: 'SaveSales', price: 'sale_price' },
  purchase: { save: 'SavePurchase', price: 'purchase_price' },
} as const

/**
 * Saves sales or purchases of two keyboards at 50 yuan each, and returns their ids. `changes` has one object per document
 * with its differing fields; without it, one document is saved.
 */
export async function saveDocuments(
  app: App,
  side: keyof typeof sides,
  ...changes: Record<string, unknown>[]
) {
  const { ids, warehouse } = await addGoods(app, { 静音键盘: { stock: 20, spec: '黑色' } })
  const payee_id = await findCounterpartyId(app, '晨光文具店')
  const savedIds: number[] = []
  for (const more of changes.length ? changes : [{}]) {
    const line = { product_id: ids.静音键盘, unit: '个', quantity: 2, [sides[side].price]: 50 }
    const { id } = await app.ask('StockService', sides[side].save, {
      op_type: 1,
      payee_id,
      warehouse_id: warehouse,
      date: '2026-03-10',
      product_data: [line],
      ...more,
    })
    savedIds.push(id)
  }
  return { ids: savedIds, payee_id, warehouse }
}

/**
 * Returns the first required inputs of a form with goods: the message that asks for each, and a step that fills it in.
 * `addLabel` is the button that adds goods.
 */
export const firstRequiredInputs = ({ page }: App, addLabel: string): [string, () => Promise<void>][] => [
  [
    '请选择来往单位',
    async () => {
      await button(page, /^来往单位/).click()
      await page.getByText('晨光文具店').click()
    },
  ],
  ['请选择时间', () => pickDay(page, '时间')],
  [
    '请添加产品',
    async () => {
      await button(page, addLabel).click()
      await page.getByRole('checkbox', { name: '花盆' }).click()
      await button(page, '选好了').click()
    },
  ],
]
