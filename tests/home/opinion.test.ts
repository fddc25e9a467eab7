import { expect, test } from '../app'

const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==',
  'base64',
)
const picture = (name: string) => ({ name, mimeType: 'image/png', buffer: png })

test('feedback can be sent only when all its pictures are uploaded', async ({ app, page }) => {
  const replies = [{ AttachPath: '/files/a.png' }, { ReturnValue: 'false', ReturnMessage: '磁盘已满' }]
  app.answer('UploadAttach', () => replies.shift() ?? { AttachPath: '/files/late.png' })
  app.answer('SaveFeedback', {})
  await app.open('opinion')

  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '添加图片' }).click()
  await (await chooser).setFiles([picture('a.png'), picture('b.png')])
  const failed = page.getByRole('button', { name: '上传失败' })
  await expect(failed).toBeVisible()

  const send = page.getByRole('button', { name: '提交' })
  await send.click()
  await expect(app.toast).toHaveText('问题描述不能为空')
  await page.getByLabel('问题和意见').fill('报表打不开')
  await send.click()
  await expect(app.toast).toHaveText(/^第[12]张图片正在上传中,请稍等\.\.\.$/)
  expect(app.sent('SaveFeedback')).toEqual([])

  await failed.click()
  await expect(failed).toBeHidden()
  await expect(page.getByText('上传中', { exact: true })).toBeHidden()
  await send.click()
  await expect(app.toast).toHaveText('感谢您的反馈')
  const [sent] = app.sent('SaveFeedback')
  expect(sent).toMatchObject({ remark: '报表打不开', category_name: '意见', title: '意见反馈' })
  expect(sent!.album_filepath!.split(',').toSorted()).toEqual(['/files/a.png', '/files/late.png'])
})

test('a selected picture is reduced, uploaded, previewed and deleted', async ({ app, page }) => {
  await app.open('opinion')
  const photo = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 7200 })
    return canvas.toDataURL('image/jpeg').split(',')[1]!
  })
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '添加图片' }).click()
  const stored = page.waitForResponse('**/FinanceService.ashx')
  await (
    await chooser
  ).setFiles({ name: 'p.webp', mimeType: 'image/webp', buffer: Buffer.from(photo, 'base64') })
  const { AttachPath } = await (await stored).json()
  const sizeOf = (path: string) =>
    page.evaluate(async (src) => {
      const image = Object.assign(new Image(), { src })
      await image.decode()
      return [image.naturalWidth, image.naturalHeight]
    }, path)
  // A long screenshot stays readable. A picture converted to JPEG gets that file extension.
  expect(await sizeOf(AttachPath)).toEqual([600, 3600])
  expect(await sizeOf(`${AttachPath}?small`)).toEqual([240, 240])
  expect(AttachPath).toMatch(/\.jpg$/)

  await page.getByRole('button', { name: '查看图片1' }).click()
  await expect(page.locator('.van-image-preview')).toBeVisible()
  await page.locator('.van-image-preview__close-icon').click()
  await expect(page.locator('.van-image-preview')).toBeHidden()
  await page.getByRole('button', { name: '删除图片1' }).click()
  await expect(page.getByRole('button', { name: '查看图片1' })).toBeHidden()
})

test('a feedback thread is answered, continued and resolved', async ({ app, page }) => {
  await app.open('me')
  await page.getByRole('button', { name: '意见反馈' }).click()
  await page.getByRole('button', { name: '添加意见反馈' }).click()
  await page.getByLabel('问题和意见').fill('报表打不开')
  await page.getByRole('button', { name: '快速键入' }).click()
  await page.getByRole('button', { name: '启动缓慢，期待优化' }).click()
  await page.getByRole('button', { name: '提交' }).click()
  await expect(app.toast).toHaveText('感谢您的反馈')
  await app.skip()

  const thread = page.getByRole('button', { name: '启动缓慢，期待优化' })
  await expect(thread).toContainText('新回复')
  await thread.click()
  await expect(page.getByText('Orvenla管理员的回复')).toBeVisible()

  const send = page.getByRole('button', { name: '提交回复' })
  await send.click()
  await expect(app.toast).toHaveText('回复内容不能为空')
  await page.getByLabel('回复内容').fill('重启后好了')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: '添加图片' }).click()
  await (await chooser).setFiles(picture('a.png'))
  await expect(page.getByText('上传中', { exact: true })).toBeHidden()
  await send.click()
  await expect(app.toast).toHaveText('回复成功')
  const ownReply = page.getByRole('article').filter({ hasText: '我的回复' })
  await expect(ownReply).toContainText('重启后好了')
  await expect(ownReply.getByRole('button', { name: '查看图片1' })).toBeVisible()
  await expect(page.getByLabel('回复内容')).toHaveValue('')
  await expect(page.getByRole('button', { name: '删除图片1' })).toBeHidden()

  await page.getByRole('button', { name: '问题已解决' }).click()
  await expect(app.toast).toHaveText('提交成功')
  await app.skip()
  await expect(thread).toContainText('问题进度 : 已解决')
  await expect(thread).not.toContainText('新回复')
  await thread.click()
  await expect(page.getByText('我的意见反馈')).toBeVisible()
  await expect(send).toBeHidden()
})
