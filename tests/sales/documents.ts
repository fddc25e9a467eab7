import { type App, button, pickDay } from '../app'
import { addGoods } from '../products/goods'

/** The first counterparty of this name, or whose name holds it. */
export async function partyOf(app: App, keyword: string): Promise<number> {
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword })
  return CustomerList[0].id
}

const twins = {
  sales: { save: 'SaveSales', price: 'sale_price' },
  purchase: { save: 'SavePurchase', price: 'purchase_price' },
} as const

/** Enters sales or purchases of two keyboards for 50 each, and gives their ids. What each asks differently comes in `all`. */
export async function enterDocuments(app: App, side: keyof typeof twins, ...all: Record<string, unknown>[]) {
  const { ids, warehouse } = await addGoods(app, { 静音键盘: { stock: 20, spec: '黑色' } })
  const payee_id = await partyOf(app, '晨光文具店')
  const entered: number[] = []
  for (const more of all.length ? all : [{}]) {
    const line = { product_id: ids.静音键盘, unit: '个', quantity: 2, [twins[side].price]: 50 }
    const { id } = await app.ask('StockService', twins[side].save, {
      op_type: 1,
      payee_id,
      warehouse_id: warehouse,
      date: '2026-03-10',
      product_data: [line],
      ...more,
    })
    entered.push(id)
  }
  return { ids: entered, payee_id, warehouse }
}

/** What a form of goods asks for first, each with how a user gives it: a partner, a day, and flower pots by the entry `add`. */
export const firstAsked = ({ page }: App, add: string): [string, () => Promise<void>][] => [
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
      await button(page, add).click()
      await page.getByRole('checkbox', { name: '花盆' }).click()
      await button(page, '选好了').click()
    },
  ],
]
