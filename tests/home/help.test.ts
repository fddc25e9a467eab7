import { expect, test } from '../app'

test('the guide opens each task and returns to the same step', async ({ app, page }) => {
  await app.open('newPersonHelp')
  await page.getByRole('tab', { name: '第3步' }).click()
  await page.getByRole('button', { name: '月报表' }).click()
  await expect(page).toHaveURL(/periodStatisticalDeatil\?searchType=2$/)
  await page.goBack()
  await expect(page.getByRole('button', { name: '月报表' })).toBeVisible()
  expect(app.sent('GetCompanyInfo')).toEqual([])
})

test('customer service contacts are shown before signing in, and when the request fails', async ({
  app,
  page,
}) => {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  app.fail('GetCustomerService')
  await app.open('customerService', {}, { as: null })
  await expect(page.getByText('亲爱的，你好！')).toBeVisible()
  await page.getByRole('button', { name: '客服微信' }).click()
  await expect(app.toast).toHaveText('已复制到剪贴板')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toBe('orvenla')

  app.answer('GetCustomerService', { CustomerService: { Tel1: '010-1', Tel: '010-2', QQ: '77' } })
  await app.open('customerService')
  await expect(page.getByText('亲爱的13800000001，你好！')).toBeVisible()
  await expect(page.getByRole('button', { name: '客服邮箱' })).toHaveText('客服邮箱一个工作日内回复')
  expect(app.sent('GetCustomerService')[1]).not.toHaveProperty('userId')

  // Collects the links that the page opens in other apps.
  const openedLinks = page.evaluate(
    () =>
      new Promise((done) => {
        const links: string[] = []
        document.addEventListener('click', (event) => {
          const { href } = event.target as HTMLAnchorElement
          if (!href) return
          event.preventDefault()
          if (links.push(href) === 2) done(links)
        })
      }),
  )
  await page.getByRole('button', { name: '电话' }).first().click()
  await page.getByRole('button', { name: 'QQ' }).first().click()
  expect(await openedLinks).toEqual(['tel:0101', 'mqqwpa://im/chat?chat_type=wpa&uin=77'])
  await app.skip()
  await expect(app.toast).toHaveText('本机没有安装QQ，无法启动')
})

test('articles are shown without unsafe HTML, and nothing is shown if they can’t be loaded', async ({
  app,
  page,
}) => {
  await app.open('HelpDocumentList')
  await expect(page.getByText('序言')).toBeVisible()
  await page.getByRole('link', { name: '第一天：三步开始记账' }).click()
  await expect(page.getByRole('heading', { name: '第一天：三步开始记账' })).toBeVisible()
  await expect(page.getByText('填好账户余额')).toBeVisible()

  app.answer('GetSingleArticle', { Content: '<p onclick="x()">好</p><img src=x onerror="document.title=1">' })
  const article = { article_title: '合同 & 100%', call_alias: 'contract' }
  await app.open('commonArticle', article)
  await expect(page.getByText('好')).toBeVisible()
  await expect(page).toHaveTitle('合同 & 100%')
  expect(app.sent('GetSingleArticle')[0]).toMatchObject({ call_alias: 'contract' })
  expect(app.sent('GetSingleArticle')[0]).not.toHaveProperty('encryptKey')

  app.fail('GetSingleArticle', 503)
  await app.open('commonArticle', article)
  await expect.poll(() => app.sent('GetSingleArticle').length).toBe(2)
  await expect(page.getByRole('heading', { name: '合同 & 100%' })).toBeVisible()
  await expect(app.toast).toBeHidden()
})

test('the manual has its own back button, and Back leaves the manual', async ({ app, page }) => {
  await app.open('me')
  await page.getByRole('button', { name: '帮助文档' }).click()
  const manual = page.frameLocator('iframe')
  const title = (name: string) => expect(manual.getByRole('heading', { name, level: 1 })).toBeVisible()
  const [back, forward] = ['上一页', '下一页'].map((name) => page.getByRole('button', { name }))
  await title('使用手册')
  await expect(back!).toBeDisabled()
  await manual.getByRole('link', { name: '认识应用' }).click()
  await title('认识应用')
  await manual.getByRole('link', { name: '下一章' }).click()
  await title('收支与欠款')
  await back!.click()
  await title('认识应用')
  await forward!.click()
  await title('收支与欠款')
  await page.goBack()
  await expect(app.top).toHaveAttribute('data-page', 'me')
})

test('the version log loads all versions at once, and can be loaded again after a failure', async ({
  app,
  page,
}) => {
  app.fail('GetVersionList')
  await app.open('appVersionLog')
  const again = page.getByRole('button', { name: '加载失败' })
  await expect(again).toBeVisible()
  app.answer('GetVersionList', {
    VersionList: [{ version_name: '9.1', add_time: '2030-01-01', update_log: '新' }],
  })
  await again.click()
  await expect(page.getByText('版本号 : 9.1')).toBeVisible()
  await expect(page.getByText('--暂无更多数据--')).toBeVisible()
  expect(app.sent('GetVersionList')[0]).not.toHaveProperty('pageSize')
})
