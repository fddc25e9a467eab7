import type { Page } from '@playwright/test'
import { type App, button, enter, expect, expectChecks, pickDay, test, typeAmount } from '../app'
import { createDebt } from '../receivables/debts'

const awaiting = { is_need_invoice: 1 }
const choose = async (app: App, page: Page, row: string, name: string) => {
  await button(page, new RegExp(`^${row}`)).click()
  await app.top.getByText(name, { exact: true }).click()
}
const confirm = (page: Page) => page.getByRole('dialog').getByRole('button', { name: '确定' }).click()
/** Returns the texts of the first counterparty in the list. */
const first = (app: App) => app.top.getByRole('link').first()

test('an invoice for several bills has their total and the invoice title of the counterparty', async ({
  app,
  page,
}) => {
  await createDebt(app, 'Receivable', 80, { party: '南山小学', ...awaiting })
  await createDebt(app, 'Receivable', 100, awaiting)
  await createDebt(app, 'Receivable', 50, { date: '2026-03-01', ...awaiting })
  await enter(app, 'invoiceList', { invoice_type: 1 })
  await expect(first(app)).toContainText('晨光文具店开票余额 : 150.00')
  await button(page, '新增发票').click()
  await button(page, '保存发票').click()
  await expect(app.toast).toHaveText('输入金额不能为0')

  // Invoice title and tax number of the counterparty are filled in together.
  const [title, number] = [page.getByLabel('发票抬头'), page.getByLabel('发票税号')]
  await title.fill('个人')
  for (const [party, typed, taken, brought] of [
    ['南山小学', '30', '30', ''],
    ['南山小学', '30', '30', '12440300000000001X'],
    ['晨光文具店', '999', '150', '12440300000000001X'],
  ] as const) {
    await choose(app, page, '来往单位', party)
    await page.getByLabel('自动开票总额').fill(typed)
    await expect(page.getByLabel('自动开票总额')).toHaveValue(taken)
    if (party === '晨光文具店') await page.getByLabel('自动开票总额').fill('120')
    await button(page, '保存').click()
    await expect(number).toHaveValue(brought)
    if (!brought) await title.fill('')
  }
  await expectChecks(app, page, '保存发票', [
    ['请选择发票类型', () => choose(app, page, '发票类型', '增值税普通发票')],
    ['发票日期不能为空', () => pickDay(page, '日期')],
  ])
  await button(page, '保存发票').click()
  await expect(app.toast).toHaveText('添加成功')
  const [sent] = app.sent('SaveInvoice')
  expect(sent).toMatchObject({ amount: '120', invoice_amount: '50,70', invoice_data_type: '2,2' })
  expect(sent).not.toHaveProperty('status')
  await app.skip()
  await expect(app.top.getByText('晨光文具店')).toBeVisible()
  await expect(app.top.getByText('已开票金额 : 120.00')).toBeVisible()
})

test('a bill can be invoiced in full with one tap, or marked as needing no invoice', async ({
  app,
  page,
}) => {
  const { payee_id, payee_name } = await createDebt(app, 'Payable', 100, awaiting)
  await createDebt(app, 'Payable', 40, { date: '2026-03-01', ...awaiting })
  await enter(app, 'invoiceCustomerList', { payee_id, payee_name, invoice_type: 2 })
  await button(page, '不需要发票').first().click()
  await confirm(page)
  await expect(app.toast).toHaveText('设置成功')
  await expect(button(page, '不需要发票')).toHaveCount(1)
  await page.getByRole('tab', { name: '不需发票' }).click()
  await button(page, '需要发票').click()
  await confirm(page)
  await expect(app.top.getByText('暂无数据')).toBeVisible()

  await page.getByRole('tab', { name: '待开发票' }).click()
  await button(page, '开票').last().click()
  await app.skip(600)
  await expect(app.top.getByText('100.00 元')).toBeVisible()
  await page.getByLabel('销方公司').fill('晨光文具有限公司')
  await choose(app, page, '发票类型', '增值税专用发票')
  await pickDay(page, '日期')
  await button(page, '保存发票').click()
  await expect(app.toast).toHaveText('添加成功')
  await app.skip()
  await expect(button(page, '开票')).toHaveCount(1)

  await page.getByRole('tab', { name: '已开发票' }).click()
  await first(app).click()
  await button(page, '编辑').click()
  await expect(page.getByLabel('销方公司')).toHaveValue('晨光文具有限公司')
  await page.getByLabel('发票号码').fill('0815')
  await button(page, '保存发票').click()
  await expect(app.toast).toHaveText('添加成功')
  expect(app.sent('SaveInvoice')[1]).not.toHaveProperty('invoice_data_ids')
  await app.skip()
  await expect(app.top.getByText('0815')).toBeVisible()
  await button(page, '删除').click()
  await confirm(page)
  await expect(app.toast).toHaveText('删除成功')
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
})

test('a pre-invoice that is assigned to bills becomes an ordinary invoice', async ({ app, page }) => {
  const { payee_id, payee_name } = await createDebt(app, 'Receivable', 60, awaiting)
  await enter(app, 'invoiceCustomerList', { payee_id, payee_name, invoice_type: 1 })
  await button(page, '预开发票').click()
  await typeAmount(page, '开票金额', '100')
  await choose(app, page, '发票类型', '增值税普通发票')
  await pickDay(page, '日期')
  await button(page, '保存预开发票').click()
  await expect(app.toast).toHaveText('添加成功')
  await app.skip()
  await page.getByRole('tab', { name: '预开发票' }).click()
  await first(app).click()

  await button(page, '核销').click()
  await expect(page.getByLabel('本次开票', { exact: true })).toHaveValue('60')
  await button(page, '下一步').click()
  await expect(app.toast).toHaveText('核销金额小于100')
  await page.goBack()
  await createDebt(app, 'Receivable', 70, awaiting)
  await button(page, '核销').click()
  await expect(page.getByLabel('本次开票', { exact: true }).last()).toHaveValue('40')
  await button(page, '下一步').click()
  await app.skip(600)
  await expect(app.top.getByText('100.00 元')).toBeVisible()
  await button(page, '保存核销发票').click()
  await expect(app.toast).toHaveText('添加成功')
  await app.skip()
  await expect(app.top.getByText('发票明细')).toBeVisible()
  await expect(button(page, '核销')).toHaveCount(0)
  await button(page, '编辑').click()
  await expect(app.top).toHaveAttribute('data-page', 'addInvoice')
})

test('a negative bill can be offset, and the offset deleted', async ({ app, page }) => {
  const { payee_id, payee_name } = await createDebt(app, 'Receivable', -50, awaiting)
  await createDebt(app, 'Receivable', 30, awaiting)
  await createDebt(app, 'Receivable', 40, awaiting)
  await enter(app, 'invoiceCustomerList', { payee_id, payee_name, invoice_type: 1 })
  await button(page, '负数对冲').click()
  const boxes = page.getByLabel('本次对冲', { exact: true })
  await boxes.first().fill('30')
  await boxes.last().fill('40')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('对冲金额不能大于50')
  await page.getByLabel('本次对冲总额').fill('60')
  await expect(boxes.last()).toHaveValue('20')
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('对冲成功')
  await app.skip()
  await expect(first(app)).toContainText('20.00')
  await page.getByRole('tab', { name: '已开发票' }).click()
  await first(app).click()
  await button(page, '删除').click()
  await confirm(page)
  await app.skip()
  await page.getByRole('tab', { name: '待开发票' }).click()
  await expect(button(page, '负数对冲')).toBeVisible()
})

test('invoices can be filtered by period, type and keyword, and pre-invoices have a separate list', async ({
  app,
  page,
}) => {
  const { id, payee_id } = await createDebt(app, 'Receivable', 60, awaiting)
  const { CategoryList: types } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: 'invoicetype',
  })
  const issue = (date: string, category_id: number, more: object) =>
    app.ask('ContractInvoiceService', 'SaveInvoice', {
      invoice_type: 1,
      payee_id,
      date,
      category_id,
      ...more,
    })
  await issue('2026-02-28', types[0].category_id, { invoice_data_ids: id, invoice_amount: 20 })
  await issue('2026-03-02', types[1].category_id, { invoice_data_ids: id, invoice_amount: 30 })
  await issue('2026-03-03', types[1].category_id, { status: 2, amount: 99 })

  await enter(app, 'invoiceListWater', { invoice_type: 1 })
  const rows = app.top.getByRole('link')
  await expect(rows).toHaveCount(2)
  await choose(app, page, '全部$', '本月')
  await expect(rows).toHaveCount(1)
  expect(app.sent('GetInvoiceList').at(-1)).toMatchObject({
    start_time: '2026-03-01',
    end_time: '2026-03-18',
  })
  await choose(app, page, '全部类别', types[0].category_name)
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  await page.getByRole('tab', { name: '预开发票流水' }).click()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
  await choose(app, page, types[0].category_name, types[1].category_name)
  await rows.click()
  await expect(button(page, '核销')).toBeVisible()
})

test('the lists open invoices and pre-invoices with the right kind', async ({ app, page }) => {
  const row = {
    id: 9,
    category_name: '增值税普通发票',
    amount: '60.00',
    invoice_title: '晨光',
    date: '2026-03-02',
  }
  app.answer('GetInvoiceList', { RecordCount: 1, InvoiceList: [{ ...row, attribute: '', remark: '' }] })
  const opened = async () => {
    await first(app).click()
    await expect(app.top).toHaveAttribute('data-page', 'invoiceDetail')
    const { id, invoice_type, status } = Object.fromEntries(new URL(page.url()).searchParams)
    await button(page, '返回').click()
    return [id, invoice_type, status]
  }
  for (const [name, query] of [
    ['invoiceListWater', { invoice_type: 2 }],
    ['invoiceCustomerList', { invoice_type: 2, payee_id: 5, payee_name: '晨光文具店' }],
  ] as const) {
    await enter(app, name, query)
    await page.getByRole('tab', { name: name === 'invoiceListWater' ? /^发票流水/ : '已开发票' }).click()
    expect(await opened()).toEqual(['9', '2', '1'])
    await page.getByRole('tab', { name: /^预开发票/ }).click()
    expect(await opened()).toEqual(['9', '2', '4'])
  }
})
