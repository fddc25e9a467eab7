import { expect, test } from '../app'

test('refuses to change, approve or delete a record that another user has changed meanwhile', async ({
  app,
  page,
}) => {
  const { IncomeList } = await app.ask('FinanceService', 'GetIncomeList', { pageSize: 1, pageIndex: 1 })
  const [{ id, detail }] = IncomeList
  const change = (remark: string) => app.ask('FinanceService', 'SaveIncome', { incomeId: id, detail: remark })
  const question = page.getByRole('dialog').getByText('该数据已被修改,请返回刷新后再操作')
  const remark = page.getByLabel('详细事项')
  const save = page.getByRole('button', { name: '保 存' })

  await app.open('editorIncomeBill', { id })
  await expect(remark).toHaveValue(detail)
  await change('先改的人')
  await remark.fill('后改的人')
  await save.click()
  await expect(question).toBeVisible()
  await page.getByRole('button', { name: '留在本页' }).click()
  await expect(remark).toHaveValue('后改的人')

  await save.click()
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(remark).toHaveValue('先改的人')
  await remark.fill('看过再改')
  await save.click()
  await expect(app.toast).toHaveText('更新账单成功')

  await app.open('billDetail', { bill_type: 0, id })
  await expect(page.getByText('看过再改')).toBeVisible()
  await change('又改了')
  await page.getByRole('button', { name: '更多', exact: true }).click()
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByRole('button', { name: '确定' }).click()
  await expect(question).toBeVisible()
  await page.getByRole('button', { name: '重新加载' }).click()
  await expect(page.getByText('又改了')).toBeVisible()
})

test('a save sends the revision that the page has shown, whatever the name of the id', async ({
  app,
  page,
}) => {
  const save = page.getByRole('button', { name: /^ ?保 ?存/ })
  /** Returns the field `seen` with the current revision of a record. */
  const seen = (id: number) =>
    `${id}:${app.db.prepare('select revision from records where id = ?').pluck().get(id)}`
  const { PayTypeList } = await app.ask('FinanceService', 'GetPayTypeList')
  const [{ paytype_id, paytype_name }] = PayTypeList
  const seenAccount = seen(paytype_id)
  await app.open('editorPayType', { paytype_id, paytype_name })
  await save.click()
  await expect.poll(() => app.sent('SavePayType')[0]).toMatchObject({ seen: seenAccount })

  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'incometype',
  })
  const seenCategory = seen(CategoryList[0].category_id)
  await app.open('editorClassify', {
    classifyType: 1,
    category_id: CategoryList[0].category_id,
    parent_id: 0,
  })
  await save.click()
  await expect.poll(() => app.sent('SaveCategory')[0]).toMatchObject({ seen: seenCategory })
})
