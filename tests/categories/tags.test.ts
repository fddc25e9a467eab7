import { expect, test } from '../app'

test('adds a tag, and reloads the list even if deleting fails', async ({ app, page }) => {
  await app.open('tagClassify')
  await page.getByRole('button', { name: '新增' }).click()
  await expect(page.getByRole('button', { name: '删除' })).toBeHidden()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('名称不能为空')
  await page.getByLabel('名 称').fill('加急,重要')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('名称不能包含逗号')
  await page.getByLabel('名 称').fill('加急')
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await page.getByRole('button', { name: '99 加急' }).click()

  app.refuse('DeleteTags', '标签正在使用')
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('标签正在使用')
  const before = app.sent('GetTagsList').length
  await page.getByRole('button', { name: '返回' }).click()
  await expect.poll(() => app.sent('GetTagsList').length).toBe(before + 1)
})
