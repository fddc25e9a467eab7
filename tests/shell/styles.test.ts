import { expect, test } from '../app'

test('what a page brings along counts more than the styles of the start', async ({ app, page }) => {
  await app.open('operationLog')
  // The box of a search is a cell as well, which is white.
  await expect(page.locator('.van-search__field')).toHaveCSS('background-color', 'rgba(0, 0, 0, 0)')
})

test('phones of 2022, which know fewer styles, show the same app', async ({ app, page }) => {
  await page.addInitScript(() => (CSS.supports = () => false))
  await page.route('**/*.css', async (route) => {
    const response = await route.fetch()
    const body = (await response.text()).replace(/dvh|subgrid|cqw/g, 'unheard-of')
    await route.fulfill({ response, body })
  })
  await app.open('profitStatistic')
  const line = page.getByText('销售收入', { exact: true }).locator('..')
  const bottoms = await line.evaluate(({ children }) =>
    [...children].map((figure) => figure.getBoundingClientRect().bottom),
  )
  expect(bottoms).toEqual([bottoms[0], bottoms[0]])
  expect((await page.locator('#app').boundingBox())!.height).toBe(page.viewportSize()!.height)

  // Large sums beside each other don't run together.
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
