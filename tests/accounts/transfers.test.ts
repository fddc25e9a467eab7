import { type App, expect, test } from '../app'

/** Balances as the list of accounts shows them. */
async function balances(app: App) {
  const { PayTypeList, total_balance } = await app.ask('FinanceService', 'GetPayTypeList')
  const held = Object.fromEntries(
    PayTypeList.map(({ paytype_name, balance }: any) => [paytype_name, Number(balance)]),
  )
  return { ...held, total: Number(total_balance) } as Record<string, number>
}

test('creates, edits and deletes a transfer, and updates the balances', async ({ app, page }) => {
  const before = await balances(app)
  await app.open('payTypeManage')
  await page.getByRole('button', { name: '账户转账' }).click()

  const save = page.getByRole('button', { name: '保存' })
  const refusal = async (text: string) => {
    await save.click()
    await expect(app.toast).toHaveText(text)
    await app.skip()
  }
  const choose = async (side: string, name: string) => {
    await page.getByRole('button', { name: new RegExp(`^${side}`) }).click()
    await page.getByRole('button', { name, exact: true }).click()
  }
  await refusal('输入转账金额不能为0')
  await page.getByLabel('金额:').fill('200.5')
  await refusal('转出账户不能和转入账户一样')
  await choose('转入账户', '现金')
  await refusal('请选择转出账户')
  await choose('转出账户', '微信')
  await refusal('请选择转账时间')
  await page.getByRole('button', { name: /^转账时间/ }).click()
  await page.getByRole('button', { name: '确认' }).click()
  await page.getByRole('switch', { name: '手续费' }).click()
  await page.getByLabel('手续费金额').fill('0.4')
  await page.getByLabel('备注').fill('备用零钱')
  await save.click()
  await expect(app.toast).toHaveText('转账成功')
  expect(app.sent('SavePayTypeTransfer')).toHaveLength(1)
  await app.skip()

  await expect(app.top).toHaveAttribute('data-page', 'payTypeManage')
  const moved = await balances(app)
  expect(moved.微信).toBeCloseTo(before.微信! - 200.9)
  expect(moved.现金).toBeCloseTo(before.现金! + 200.5)
  expect(moved.total).toBeCloseTo(before.total! - 0.4)
  await expect(page.getByRole('button', { name: /^现金/ })).toContainText(moved.现金!.toFixed(2))

  await page.getByRole('button', { name: '转账记录' }).click()
  const row = app.top.getByRole('link').filter({ hasText: '备用零钱' })
  await expect(row).toContainText('手续费: 0.40')
  await row.getByRole('button', { name: '编辑' }).click()
  await expect(page.getByLabel('金额:')).toBeDisabled()
  await app.top.getByText('微信', { exact: true }).click()
  await expect(app.toast).toHaveText('编辑转账不能修改账户信息')
  await page.getByLabel('备注').fill('周末找零')
  await save.click()
  await expect(app.toast).toHaveText('转账成功')
  await app.skip()
  expect(await balances(app)).toEqual(moved)

  const renamed = app.top.getByRole('link').filter({ hasText: '周末找零' })
  await renamed.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除转账成功')
  await expect(renamed).toBeHidden()
  expect(await balances(app)).toEqual(before)
})

test('an edited transfer keeps its files except removed ones', async ({ app, page }) => {
  const file = (attach_id: number, name: string) => ({
    attach_id,
    file_name: name,
    file_path: `/files/${attach_id}`,
    file_size: 3,
    file_ext: name.split('.')[1],
  })
  app.answer('GetPayTypeTransferInfo', {
    PayTypeTransferInfo: {
      id: 7,
      paytype_id: 1,
      paytype_name: '现金',
      transfer_paytype_id: 2,
      transfer_paytype_name: '微信',
      amount: '5.00',
      charge_amount: '0.00',
      date: '2026-03-01',
      remark: '',
      attach_list: [file(11, '回单.png'), file(12, '明细.xlsx'), file(13, '合同.pdf')],
    },
  })
  app.answer('SavePayTypeTransfer', {})
  await app.open('transferPayType', { id: 7 })
  await expect(page.getByLabel('手续费金额')).toBeHidden()
  await page.getByRole('button', { name: '删除明细.xlsx' }).click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('转账成功')
  expect(app.sent('SavePayTypeTransfer')).toMatchObject([
    { transfer_id: '7', add_time: '2026-03-01', attach_id: '0,13', attach_filename: '回单.png,合同.pdf' },
  ])
})

test('a deleted transfer can be read but not changed', async ({ app, page }) => {
  const { PayTypeTransferList } = await app.ask('FinanceService', 'GetPayTypeTransferList')
  const { id } = PayTypeTransferList[0]
  await app.open('transferPayTypeDetail', { id })
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(app.toast).toHaveText('删除转账成功')
  await expect(page.getByText('该转账已删除')).toBeVisible()
  await expect(page.getByRole('button', { name: '编辑' })).toBeHidden()

  await app.open('recycleManage')
  await page.getByRole('link').filter({ hasText: '转出' }).click()
  await expect(page.getByText('该转账已删除')).toBeVisible()
  await expect(page.getByText('转入账户')).toBeVisible()
})

test('the service refuses to delete a transfer with a hidden account', async ({ app, page }) => {
  const accounts = {
    paytype_id: 1,
    paytype_name: '现金',
    transfer_paytype_id: 0,
    transfer_paytype_name: '其他账户',
  }
  const more = { amount: '5.00', charge_amount: '0.00', date: '2026-03-01', remark: '' }
  app.answer('GetPayTypeTransferInfo', { PayTypeTransferInfo: { id: 7, ...accounts, ...more } })
  app.refuse('SavePayTypeTransfer', '该转账涉及您无权查看的账户,不能修改')
  await app.open('transferPayType', { id: 7 })
  await page.getByRole('button', { name: '保存' }).click()
  await expect(app.toast).toHaveText('该转账涉及您无权查看的账户,不能修改')
})
