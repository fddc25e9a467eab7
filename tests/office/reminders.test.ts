import { button, expect, expectChecks, test } from '../app'

const option = (label: string) => `.van-action-sheet__item:visible:has-text("${label}")`

test('a reminder is added, sends a message, is marked as done and deleted', async ({ app, page }) => {
  await app.open('task')
  await button(page, '新增提醒').click()
  await expectChecks(app, page, '保存周期提醒', [
    ['任务名称不能为空', () => page.getByLabel('提醒名称').fill('交房租')],
    [
      '任务分类不能为空',
      async () => {
        // A category added from the form is available at once, and the form keeps its values.
        await button(page, /^周期提醒分类/).click()
        await button(page, /添加提醒分类/).click()
        await expect(app.top).toHaveAttribute('data-page', 'commonClassify')
        await app.ask('CategoryService', 'SaveCategory', { category_type: 'tasktype', category_name: '年检' })
        await button(page, '返回').click()
        await button(page, /^周期提醒分类/).click()
        await page.locator(option('年检')).click()
      },
    ],
    [
      '周期提醒时间不能为空',
      async () => {
        await button(page, /^提醒时间/).click()
        await button(page, '确认').click()
      },
    ],
    ['周期提醒详细事项不能为空', () => page.getByLabel('详细事项').fill('转对公账号')],
    [
      '请选择提醒频率',
      async () => {
        await button(page, /^提醒频率/).click()
        await page.locator(option('每月')).click()
      },
    ],
    [
      '请选择是否重复提醒',
      async () => {
        await button(page, /^重复提醒/).click()
        await page.locator(option('否')).click()
      },
    ],
  ])
  await button(page, '保存周期提醒').click()
  await expect(app.toast).toHaveText('添加成功')
  const [sent] = app.sent('SaveMemorandum')
  expect(sent).toMatchObject({ is_repeat: '0', reminder_mode: '3', attach_id: '', attach_filepath: '' })
  expect(sent).not.toHaveProperty('status')
  await app.skip()

  const row = app.top.getByRole('link')
  await expect(row).toHaveText(/名称 : 交房租.*待处理.*分类 : 年检.*循环提醒 : 否.*2026-03-18.*周期 : 每月/s)
  const { MessageList } = await app.ask('UserService', 'GetMessageList', { is_read: 0 })
  expect(MessageList[0]).toMatchObject({ title: '周期提醒：交房租' })

  // The message opens the reminder.
  await app.open('noticeList')
  await app.top.getByText('周期提醒：交房租').click()
  await button(page, '点击立即处理').click()
  await expect(button(page, '任务状态 未处理')).toBeVisible()
  await button(page, '任务状态 未处理').click()
  await page.locator(option('已处理')).click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.skip()
  await app.open('task')
  await expect(row).toContainText('已处理')

  await row.click()
  await button(page, '删除').click()
  await button(page, '确定').click()
  await expect(app.toast).toHaveText('删除任务成功')
  await app.skip()
  await expect(app.top.getByText('暂无数据')).toBeVisible()
})

test('a reminder keeps files that aren’t pictures until they are removed', async ({ app, page }) => {
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'tasktype' })
  const { id } = await app.ask('MemorandumService', 'SaveMemorandum', {
    item_name: '续保',
    item_content: '保单在附件',
    category_id: CategoryList[0].category_id,
    reminder_time: '2026-04-01',
    reminder_mode: 5,
    is_repeat: 1,
    attach_id: '0,7',
    attach_filename: '车.jpg,保单.pdf',
    attach_filepath: '/static/demo/van.jpg,/static/demo/warranty.pdf',
    attach_filesize: '12,50',
  })
  await app.open('editorTask', { id })
  await expect(page.getByText('保单.pdf')).toBeVisible()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  await app.open('editorTask', { id })
  await button(page, '删除保单.pdf').click()
  await button(page, '保存').click()
  await expect(app.toast).toHaveText('保存成功')
  expect(
    app.sent('SaveMemorandum').map(({ attach_id, attach_filename }) => [attach_id, attach_filename]),
  ).toEqual([
    ['0,7', '车.jpg,保单.pdf'],
    ['0', '车.jpg'],
  ])
})

test('the list sends the filters of its menus and of the page’s query', async ({ app, page }) => {
  // The home tab requests pending reminders from Monday to Sunday.
  const week = { start_time: '2026-03-16', end_time: '2026-03-22' }
  await app.open('task', { ...week, task_status: 1, task_select_item_id: 2 })
  const sentFilters = async (times: number) => {
    await expect.poll(() => app.sent('GetMemorandumList').length).toBe(times)
    const { start_time, end_time, status, keyword } = app.sent('GetMemorandumList').at(-1)!
    return { start_time, end_time, status, keyword }
  }
  expect(await sentFilters(1)).toEqual({ ...week, status: '1', keyword: undefined })
  await expect(page.getByText('本周')).toBeVisible()

  await page.getByPlaceholder('请输入搜索关键词').fill('房租')
  await button(page, '待处理').click()
  await page.getByRole('option', { name: '全部状态' }).click()
  // In the list's menu, a week lasts from Sunday to Sunday.
  expect(await sentFilters(2)).toEqual({ start_time: '2026-03-15', end_time: '2026-03-22', keyword: '房租' })
  await button(page, '本周').click()
  await page.getByRole('option', { name: '本月' }).click()
  expect(await sentFilters(3)).toEqual({ start_time: '2026-03-01', end_time: '2026-03-31', keyword: '房租' })
  await button(page, '本月').click()
  await page.getByRole('option', { name: '全部时间' }).click()
  expect(await sentFilters(4)).toEqual({ keyword: '房租' })
})

test('the search offers previous keywords', async ({ app, page }) => {
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', { category_type: 'tasktype' })
  await app.ask('MemorandumService', 'SaveMemorandum', {
    item_name: '交房租',
    category_id: CategoryList[0].category_id,
    reminder_time: '2026-04-01',
    reminder_mode: 3,
  })
  await app.open('taskSearch')
  const box = page.getByPlaceholder('请输入搜索关键字')
  await button(page, '搜索').click()
  expect(app.sent('GetMemorandumList')).toEqual([])
  await box.fill('房租')
  await button(page, '搜索').click()
  await expect(app.top.getByRole('link')).toHaveText(/交房租\(日常提醒\).*暂无描述信息/s)
  await box.fill('')
  await button(page, '搜索').click()
  await button(page, '房租').click()
  await expect(app.top.getByRole('link')).toBeVisible()
  expect(await app.stored('task_history')).toEqual(['房租'])

  await box.fill('水费')
  await button(page, '搜索').click()
  await button(page, '清空搜索历史').click()
  await button(page, '确定').click()
  await expect(page.getByText('搜索历史')).toBeHidden()
  expect(await app.stored('task_history')).toEqual([])
})
