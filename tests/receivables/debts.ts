import type { Page } from '@playwright/test'
import type { PageName } from '../../src/shell/pages'
import { type App, expect } from '../app'

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })

type Side = 'Receivable' | 'Payable'
/** Enters a debt as the service takes it; gives its id and its counterparty. */
export async function owe(
  app: App,
  side: Side,
  amount: number,
  more: { party?: string; [field: string]: unknown } = {},
) {
  const { party = '晨光文具店', ...fields } = more
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword: party })
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: side === 'Payable' ? 'payabletype' : 'receivabletype',
  })
  const payee_id: number = CustomerList[0].id
  const { id } = await app.ask('FinanceService', `Save${side}`, {
    payee_id,
    amount,
    category_id: CategoryList[0].category_id,
    date: '2026-03-02',
    remark: '春季备货',
    ...fields,
  })
  return { id: id as number, payee_id, payee_name: party }
}

/** Opens a page with what the home tab keeps for it: the user's defaults and the book's switches. */
export async function enter(
  app: App,
  name: PageName,
  query: Record<string, string | number> = {},
  profile = {},
) {
  const { VipInfo } = await app.ask('UserService', 'GetCompanyVipInfo')
  const { BookInfo } = await app.ask('UserService', 'GetBookInfo')
  await app.store('vip_info', { ...VipInfo, ...profile })
  await app.store('customDataInfo', BookInfo)
  await app.open(name, query)
}

export async function typeAmount(page: Page, label: string, text: string) {
  await page.getByLabel(label, { exact: true }).fill(text)
  await button(page, '完成').click()
}

/** Takes the day that a date row offers. */
export async function pickDay(page: Page, row: string) {
  await button(page, new RegExp(`^${row}`)).click()
  await button(page, '确认').click()
}

export async function expectChecks(
  app: App,
  page: Page,
  act: string,
  steps: [told: string, mend: () => Promise<unknown>][],
) {
  for (const [told, mend] of steps) {
    await button(page, act).click()
    await expect(app.toast).toHaveText(told)
    await mend()
  }
}
