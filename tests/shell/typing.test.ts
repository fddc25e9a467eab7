import { expect, test } from '../app'

test('the search field can be cleared while a word is being composed', async ({ app, page }) => {
  await app.open('customer')
  const box = page.getByPlaceholder('请输入搜索关键词')
  await box.fill('晨光')
  const phone = await page.context().newCDPSession(page)
  await phone.send('Input.imeSetComposition', { text: 'wen', selectionStart: 3, selectionEnd: 3 })
  await page.locator('.van-field__clear').tap()
  await expect(box).toHaveValue('')
  await expect.poll(() => app.sent('GetCustomerList').at(-1)!.keyword).toBeUndefined()
})
