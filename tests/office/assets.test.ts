import { button, expect, expectChecks, test } from '../app'

test('an asset with its responsible employee is added, changed and deleted', async ({ app, page }) => {
  await app.open('asset')
  await button(page, '新增资产').click()
  await expectChecks(app, page, '保存', [
    ['请填写资产名称', () => page.getByLabel('资产名称').fill('冷藏柜')],
    [
      '请选择资产分类',
      async () => {
        await button(page, /^资产类别/).click()
        await button(page, '办公设备').click()
      },
    ],
    ['请填写资产数量', () => page.getByLabel('数量').fill('0.00')],
    ['请填写资产数量', () => page.getByLabel('数量').fill('2')],
    ['请填写资产原始值', () => page.getByLabel('资产原值').fill('9800')],
  ])
  await button(page, /^管理人/).click()
  await app.top.getByText('陆远').click()
  await expect(button(page, '管理人 陆远')).toBeVisible()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  await app.skip()

  const row = app.top.getByRole('link')
  await expect(row).toHaveText(
    /冷藏柜.*数量: 2.*资产原值: 9800.00.*编号: 未填.*型号\/规格: 未填.*资产分类: 办公设备/s,
  )
  await expect(app.top.getByText('资产总额: 9800.00 (元)')).toBeVisible()
  await row.click()
  await expect(page.getByText('暂无备注信息')).toBeVisible()
  await button(page, '编辑').click()
  await button(page, '清除管理人').click()
  await page.getByLabel('资产编号').fill('QH-1')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SaveAsset').at(-1)).toMatchObject({ employee_id: '0', employee_name: '' })
  await app.skip()
  await expect(app.top.getByText('QH-1')).toBeVisible()

  await button(page, '返回').click()
  await expect(row).toContainText('编号: QH-1')
  await row.click()
  await button(page, '删除').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
})

test('an edited asset keeps the files that the form doesn’t show', async ({ app, page }) => {
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'assettype' })
  const { id } = await app.ask('AssetService', 'SaveAsset', {
    asset_name: '送货车',
    category_id: CategoryList[0].category_id,
    quantity: 1,
    original_value: 86500,
    attach_id: '3,4',
    attach_filename: '保修卡.pdf,车.jpg',
    attach_filepath: '/static/demo/warranty.pdf,/static/demo/van.jpg',
    attach_filesize: '50,12',
  })
  await app.open('editorAsset', { id })
  await expect(page.getByRole('button', { name: '查看图片1' })).toBeVisible()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('SaveAsset')[0]).toMatchObject({
    attach_id: '4,3',
    attach_filename: '车.jpg,保修卡.pdf',
    attach_filesize: '12,50',
  })
})
