import { type App, button, enter, expect, pickDay, test } from '../app'
import { addGoods } from '../products/goods'
import { goBack, textbox, footButton, selectProduct, deleteRecord, submitForm } from '../production/steps'

const line = ({ page }: App, name: string) => page.locator('.line:visible', { hasText: name })

test('a quick task takes materials out of stock and puts its products in', async ({ app, page }) => {
  const { ids, warehouse } = await addGoods(app, {
    花架: { purchase_price: 30 },
    木板: { purchase_price: 6, stock: 40 },
    丝带: { purchase_price: 0.5, stock: 3 },
  })
  const stock = async (name: string) =>
    (
      await app.ask('StockService', 'UpdateProductStockCount', {
        productId: ids[name],
        warehouse_id: warehouse,
      })
    ).stock_count
  await app.ask('ProductionService', 'bom_material_save2', {
    bom_product_id: ids.花架,
    material_data: [{ id: 0, product_id: ids.木板, unit: '个', quantity: 2, purchase_price: 6 }],
  })

  await enter(app, 'mrpFastTaskManage')
  await button(page, '新增快速生产').first().click()
  await textbox(app, '任务名称').fill('市集花架')
  await pickDay(page, '日期')
  await footButton(app, '提交').click()
  await expect(app.toast).toHaveText('请选择物料信息')
  // Adding a product adds its materials.
  await button(page, /添加成品/).click()
  await selectProduct(app, '花架')
  await button(page, '选好了').click()
  await button(page, /花架/).click()
  await textbox(app, '所需数量').fill('4')
  await button(page, '保存').click()
  await page.getByRole('tab', { name: '生产物料' }).click()
  await expect(button(page, /木板/)).toContainText('2所需数量')
  await button(page, /木板/).click()
  await textbox(app, '所需数量').fill('8')
  await button(page, '保存').click()
  await button(page, /添加物料/).click()
  await selectProduct(app, '丝带')
  await button(page, '选好了').click()
  await button(page, /丝带/).click()
  await textbox(app, '所需数量').fill('5')
  await button(page, '保存').click()
  await submitForm(app, '保存草稿')

  // A draft opens its form. Submitting it starts the task.
  await page.getByRole('link', { name: /市集花架/ }).click()
  await expect(page.getByText('生产产品共1种')).toBeVisible()
  await submitForm(app, '提交')
  await page.getByRole('link', { name: /市集花架/ }).click()
  await button(page, '出库').click()
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('出库总数不能等于0')
  await page.getByRole('checkbox', { name: '一键全选出库' }).click()
  await expect(line(app, '丝带').getByRole('textbox')).toHaveValue('3')
  await submitForm(app)
  await expect(button(page, /原材料出库记录 \[1\]/)).toBeVisible()
  expect([await stock('木板'), await stock('丝带')]).toEqual([32, 0])
  await button(page, '入库').click()
  await line(app, '花架').getByRole('textbox').fill('9')
  await expect(line(app, '花架').getByRole('textbox')).toHaveValue('4')
  await submitForm(app)
  expect(await stock('花架')).toBe(4)

  await button(page, /^生产成品 \[1\]/).click()
  await expect(line(app, '花架')).toContainText('4已入库数量')
  await goBack(app)
  await button(page, /^原材料 \[2\]/).click()
  await expect(line(app, '丝带')).toContainText('3已出库数量')
  await goBack(app)

  // Deleting a movement restores the stock.
  await button(page, /原材料出库记录/).click()
  await page.getByRole('link', { name: /出库时间/ }).click()
  await expect(page.getByText('本次出库数 : 8')).toBeVisible()
  await deleteRecord(app)
  await app.skip()
  await expect(page.getByRole('link', { name: /出库时间/ })).toHaveCount(0)
  expect(await stock('木板')).toBe(40)
  await goBack(app)
  await button(page, /成品入库记录 \[1\]/).click()
  await expect(page.getByRole('link', { name: /入库时间/ })).toContainText('合计金额: 50.50')
  await goBack(app)

  // With its material back in stock, the task can't be completed.
  const complete = async () => {
    await button(page, '完工').click()
    await button(page, '确定').click()
  }
  await complete()
  await expect(app.toast).toContainText('原材料还没有出库')
  await button(page, '出库').click()
  await page.getByRole('checkbox', { name: '一键全选出库' }).click()
  await submitForm(app)
  await complete()
  await expect(app.toast).toHaveText('操作成功')
  await expect(button(page, '入库')).toBeHidden()
  await goBack(app)
  await expect(page.getByRole('link', { name: /市集花架/ })).toContainText('已完工')
})
