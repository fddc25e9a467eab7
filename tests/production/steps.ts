import { type App, button } from '../app'

// The steps that tests of production take.

export const foot = ({ page }: App, name: string) =>
  page.locator('[id^=foot-]:visible').getByRole('button', { name, exact: true })
export async function save(app: App, name = '保存') {
  await foot(app, name).click()
  await app.skip()
}
export const box = ({ top }: App, name: string) => top.getByRole('textbox', { name, exact: true })
export const back = ({ top }: App) => top.getByRole('button', { name: '返回' }).click()

/** Chooses a product in the picker that a form has opened. */
export async function pick({ page, top }: App, name: string) {
  await top.getByPlaceholder('请输入搜索关键词').fill(name)
  await top.getByPlaceholder('请输入搜索关键词').press('Enter')
  await page.getByRole('checkbox', { name }).click()
}
/** Chooses one of a list that a row of the form opens. */
export async function choose({ page, top }: App, label: RegExp, name: string) {
  await button(page, label).click()
  await top.getByRole('link', { name }).first().click()
}
/** Opens one of the lists of records that the menu in the page's bar leads to. */
export async function records({ page }: App, name: string) {
  await button(page, '记录').click()
  await page.getByRole('menuitem', { name }).click()
}
/** Deletes the record that is shown. */
export async function remove(app: App) {
  await app.page.getByRole('button', { name: '删除', exact: true }).filter({ visible: true }).first().click()
  await button(app.page, '确定').click()
}
