import { expect, test } from '../app'

test('styles of a page override those of the first bundle', async ({ app, page }) => {
  await app.open('operationLog')
  // A search field is also a cell, and the first bundle makes cells white.
  await expect(page.locator('.van-search__field')).toHaveCSS('background-color', 'rgba(0, 0, 0, 0)')
})

test('looks the same in browsers of 2022, which support fewer CSS features', async ({ app, page }) => {
  await page.addInitScript(() => (CSS.supports = () => false))
  await page.route('**/*.css', async (route) => {
    const response = await route.fetch()
    const body = (await response.text()).replace(/dvh|subgrid|cqw/g, 'unsupported')
    await route.fulfill({ response, body })
  })
  await app.open('profitStatistic')
  const line = page.getByText('销售收入', { exact: true }).locator('..')
  const bottoms = await line.evaluate(({ children }) =>
    [...children].map((figure) => figure.getBoundingClientRect().bottom),
  )
  expect(bottoms).toEqual([bottoms[0], bottoms[0]])
  expect((await page.locator('#app').boundingBox())!.height).toBe(page.viewportSize()!.height)

  // Large amounts side by side don't overlap.
  const sums = {
    TotalSum_Income: '12345678.90',
    TotalSum_Expenditure: '13876543.21',
    TotalSum_Profit: '-1530864.31',
  }
  app.answer('AdvanceStatistic', sums)
  await app.open('rankStatisticalDeatil')
  for (const sum of Object.values(sums)) {
    const fits = ({ scrollWidth, clientWidth }: Element) => scrollWidth <= clientWidth
    expect(await page.getByText(sum).evaluate(fits), sum).toBe(true)
  }
})

test('on a small phone, large amounts are legible and stay on one line', async ({ app, page }) => {
  await page.setViewportSize({ width: 320, height: 640 })
  const amount = '12345678.90'
  app.answer('AdvanceStatistic', { TotalSum_Profit: amount })
  app.answer('GetMemberList', { MemberList: [{ id: 1, customer_name: '温悦', balance: amount }] })
  for (const name of ['rankStatisticalDeatil', 'memberManageSearch'] as const) {
    await app.open(name)
    const { height } = (await page.getByText(amount).boundingBox())!
    expect(height, name).toBeGreaterThan(16)
    expect(height, name).toBeLessThan(24)
  }
})

test('at the end of a list, the add button is below the last row', async ({ app, page }) => {
  await page.setViewportSize({ width: 390, height: 400 })
  await app.open('employees')
  const top = async (name: string) => (await page.getByRole('button', { name }).boundingBox())!.y
  await page.getByText('删除账号').hover()
  await page.mouse.wheel(0, 400)
  await expect.poll(async () => (await top('新增子账号')) - (await top('删除账号'))).toBeGreaterThan(44)
})
