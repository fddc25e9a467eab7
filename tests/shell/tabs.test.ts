import { expect, test } from '../app'

test('arrow keys move between tabs, Enter opens one, and its panel has the name of the tab', async ({
  app,
  page,
}) => {
  await app.open('newPersonHelp')
  const tab = (name: string) => page.getByRole('tab', { name })
  await tab('第1步').focus()
  await page.keyboard.press('ArrowLeft')
  await expect(tab('第3步')).toBeFocused()
  await expect(tab('第1步')).toHaveAttribute('aria-selected', 'true')
  await page.keyboard.press('Enter')
  await expect(tab('第3步')).toHaveAttribute('aria-selected', 'true')
  await expect(page.getByRole('tabpanel', { name: '第3步' })).toBeVisible()

  await app.open('noticeList')
  for (const name of ['全部', '未读', '已读']) await expect(tab(name)).not.toHaveAttribute('aria-controls')
})

test('a swipe opens the next tab', async ({ app, page }) => {
  await app.open('addBill', { bill_type: 0 })
  const swipe = (from: number, to: number) =>
    page.getByRole('tabpanel').evaluate(
      (panel, [start, end]) => {
        const touch = (clientX: number) => [
          new Touch({ identifier: 0, target: panel, clientX, clientY: 200 }),
        ]
        panel.dispatchEvent(new TouchEvent('touchstart', { changedTouches: touch(start!) }))
        panel.dispatchEvent(new TouchEvent('touchend', { changedTouches: touch(end!) }))
      },
      [from, to],
    )
  const current = page.getByRole('tab', { selected: true })
  await swipe(200, 80)
  await expect(current).toHaveText('应付款')
  await swipe(80, 100)
  await expect(current).toHaveText('应付款')
  await swipe(80, 200)
  await expect(current).toHaveText('应收款')
})
