import { expect, test } from '../app'

test('messages are read and filtered, and open the record that they are about', async ({ app, page }) => {
  await app.open('index')
  await page.getByRole('button', { name: '我的' }).click()
  const bell = page.getByRole('button', { name: '消息通知' })
  await expect(bell).toHaveText('5')
  await bell.click()
  const unread = page.getByRole('link', { name: '未读' })
  await expect(unread).toHaveCount(5)
  await page.getByRole('link', { name: '支出账单待您审核' }).first().click()
  await expect(page.getByRole('heading', { name: /^支出账单待您审核：[\d.]+元$/ })).toBeVisible()
  await page.getByRole('button', { name: '点击立即处理' }).click()
  await expect(page).toHaveURL(/billDetail\?bill_type=1&id=\d+$/)

  await page.goBack()
  await page.goBack()
  await expect(unread).toHaveCount(4)
  await page.getByRole('tab', { name: '已读' }).click()
  await expect(page.getByRole('link')).toHaveCount(1)
  expect(app.sent('GetMessageList').map(({ is_read }) => is_read)).toEqual(['99', '99', '1'])
  await page.goBack()
  await expect(bell).toHaveText('4')
})

test('a long list of messages ends after its last page', async ({ app, page }) => {
  app.answer('GetMessageList', ({ pageIndex }) => {
    const start = (Number(pageIndex) - 1) * 20
    const rows = Array.from({ length: Math.min(20, 45 - start) }, (_, index) => ({ id: start + index + 1 }))
    return { RecordCount: '45', MessageList: rows.map((row) => ({ ...row, title: `通知${row.id}` })) }
  })
  await app.open('noticeList')
  await expect(page.getByText('通知1', { exact: true })).toBeVisible()
  for (const last of ['通知40', '通知45'])
    await expect(async () => {
      await page.getByRole('link').last().scrollIntoViewIfNeeded()
      await expect(page.getByText(last, { exact: true })).toBeVisible({ timeout: 100 })
    }).toPass()
  await expect(page.getByText('--暂无更多数据--')).toBeVisible()
  expect(app.sent('GetMessageList').map(({ pageIndex }) => pageIndex)).toEqual(['1', '2', '3'])
})

test('a message opens a record that depends on its type, and a message that can’t be loaded shows nothing', async ({
  app,
  page,
}) => {
  const handle = page.getByRole('button', { name: '点击立即处理' })
  const open = async (message: object) => {
    app.answer('GetMessageInfo', { MessageInfo: { title: '通知', content: '<p>内容</p>', ...message } })
    await app.open('noticeMessageInfo', { messageId: 1 })
    await expect(page.getByText('内容')).toBeVisible()
  }
  for (const [type, address] of [
    ['4', /billDetail\?bill_type=0&id=9$/],
    [6, /opinionDetail\?feedback_id=9$/],
    [1, /noticeMessageInfo/],
  ] as const) {
    await open({ type, relation_id: '9' })
    await handle.click()
    await expect(page).toHaveURL(address)
  }
  await open({ type: 2, relation_id: 0 })
  await expect(handle).toBeHidden()

  app.refuse('GetMessageInfo', '消息不存在')
  await app.open('noticeMessageInfo', { messageId: 1 })
  await expect.poll(() => app.sent('GetMessageInfo').length).toBe(5)
  await expect(app.toast).toBeHidden()
  await expect(page.getByText('内容')).toBeHidden()
})
