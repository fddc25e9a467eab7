import { expect, test } from '../app'

test('what a page brings along counts more than the styles of the start', async ({ app, page }) => {
  await app.open('operationLog')
  // The box of a search is a cell as well, which is white.
  await expect(page.locator('.van-search__field')).toHaveCSS('background-color', 'rgba(0, 0, 0, 0)')
})
