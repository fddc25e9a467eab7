import { type App, button } from '../app'

// Helpers for the tests of production.

export const footButton = ({ page }: App, name: string) =>
  page.locator('[id^=foot-]:visible').getByRole('button', { name, exact: true })
export async function submitForm(app: App, name = '保存') {
  await footButton(app, name).click()
  await app.skip()
}
export const textbox = ({ top }: App, name: string) => top.getByRole('textbox', { name, exact: true })
export const goBack = ({ top }: App) => top.getByRole('button', { name: '返回' }).click()

/** Searches for a product in the open picker and selects it. */
export async function selectProduct({ page, top }: App, name: string) {
  await top.getByPlaceholder('请输入搜索关键词').fill(name)
  await top.getByPlaceholder('请输入搜索关键词').press('Enter')
  await page.getByRole('checkbox', { name }).click()
}
/** Opens the list of a form row and picks the first item with this name. */
export async function pickFromList({ page, top }: App, label: RegExp, name: string) {
  await button(page, label).click()
  await top.getByRole('link', { name }).first().click()
}
/** Opens a list from the menu "记录" in the title bar. */
export async function openRecords({ page }: App, name: string) {
  await button(page, '记录').click()
  await page.getByRole('menuitem', { name }).click()
}
/** Deletes the first visible record. */
export async function deleteRecord(app: App) {
  await app.page.getByRole('button', { name: '删除', exact: true }).filter({ visible: true }).first().click()
  await button(app.page, '确定').click()
}
