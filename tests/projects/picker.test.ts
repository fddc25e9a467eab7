import { expect, test } from '../app'

test('the picker lists all enabled projects, and returns one to the page below', async ({ app, page }) => {
  await app.open('billSearchDetail')
  await page.getByRole('button', { name: /^关联项目/ }).click()

  const rows = app.top.getByRole('link')
  await expect(rows).toHaveCount(5)
  await expect(rows.filter({ hasText: '门店翻新' })).toHaveText(/2025-11-08 ~ 2026-01-07/)
  await page.getByPlaceholder('请输入搜索关键词').fill('快闪')
  await page.getByRole('button', { name: '搜索' }).click()
  await expect(page.getByText('暂无数据')).toBeVisible()

  await page.getByPlaceholder('请输入搜索关键词').fill('美术')
  await page.keyboard.press('Enter')
  await expect(rows).toHaveCount(1)
  await rows.click()
  await expect(page.getByRole('button', { name: '关联项目 南山小学美术节' })).toBeVisible()
})
