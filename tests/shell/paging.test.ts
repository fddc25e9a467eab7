import { expect, test } from '../app'
import { addGoods } from '../products/goods'

test('a list shows each row once, also if rows are added or deleted while it loads further pages', async ({
  app,
  page,
}) => {
  const change = (action: string, fields: Record<string, unknown>) =>
    app.ask('ProjectService', action, fields)
  const names = Array.from({ length: 70 }, (_, index) => `工程${String(index + 1).padStart(2, '0')}`)
  /** Adds a project at the top of the list. */
  const add = (project_name: string) => change('SaveProject', { projectId: 0, project_name, position: 2 })
  for (const name of names.toReversed()) await add(name)
  await app.open('projectManage')
  const shown = () => page.getByText(/^工程\d\d$/).allTextContents()
  const scrollTo = (last: string) =>
    expect(async () => {
      await page.getByRole('status').scrollIntoViewIfNeeded()
      await expect(page.getByText(last)).toBeVisible({ timeout: 100 })
    }).toPass()
  await expect(page.getByText(names[0]!)).toBeVisible()

  for (const name of ['新项1', '新项2', '新项3']) await add(name)
  await scrollTo(names[30]!)
  const loaded = await shown()
  expect(loaded).toEqual(names.slice(0, loaded.length))
  const projects = (await change('GetProjectList', { pageSize: 99 })).ProjectList as any[]
  for (const name of names.slice(0, 3))
    await change('DeleteProject', { projectId: projects.find((each) => each.project_name === name).id })
  await scrollTo(names.at(-1)!)
  expect(await shown()).toEqual(names.slice(3))
  // After a change, all loaded rows are requested again at once and not page by page.
  expect(app.sent('GetProjectList').length).toBeLessThan(9)
})

const pageOf = (all: object[], { pageIndex, pageSize }: Record<string, string>, maxSize = Infinity) => {
  const size = Math.min(Number(pageSize), maxSize)
  return all.slice((Number(pageIndex) - 1) * size, Number(pageIndex) * size)
}
for (const [behaviour, answer] of Object.entries({
  'ignores paging': (all: object[]) => ({ ProjectList: all }),
  'sends at most 50 rows': (all: object[], asked: Record<string, string>) => ({
    ProjectList: pageOf(all, asked, 50),
  }),
  'refuses to send more than 20 rows': (all: object[], asked: Record<string, string>) =>
    Number(asked.pageSize) > 20 ? { ReturnValue: 'false' } : { ProjectList: pageOf(all, asked) },
}))
  test(`each row appears once, also if rows are added meanwhile, with a service that ${behaviour}`, async ({
    app,
    page,
  }) => {
    const all = Array.from({ length: 110 }, (_, index) => ({
      id: index + 1,
      project_name: `工程${index + 101}`,
    }))
    app.answer('GetProjectList', (asked) => ({ RecordCount: all.length, ...answer(all, asked) }))
    await app.open('projectManage')
    const rows = page.getByText(/^工程\d+$/)
    await expect(rows.first()).toBeVisible()
    const scrollTo = (last: string) =>
      expect(async () => {
        await page.getByRole('status').scrollIntoViewIfNeeded()
        await expect(page.getByText(last)).toBeVisible({ timeout: 100 })
      }).toPass()
    await scrollTo('工程170')
    all.unshift({ id: 900, project_name: '工程900' })
    await scrollTo('工程210')
    await expect(rows).toHaveCount(all.length - 1) // the new row at the top has pushed none out
    expect(new Set(await rows.allTextContents()).size).toBe(await rows.count())
    expect(app.sent('GetProjectList').length).toBeLessThan(20)
  })

test('rows without ids also appear once if the service ignores paging', async ({ app, page }) => {
  const ProjectList = Array.from({ length: 45 }, (_, index) => ({ project_name: `工程${index + 101}` }))
  app.answer('GetProjectList', { ProjectList, RecordCount: ProjectList.length })
  await app.open('projectManage')
  const foot = page.getByRole('status')
  await expect(async () => {
    await foot.scrollIntoViewIfNeeded()
    await expect(foot).toHaveText('--暂无更多数据--', { timeout: 100 })
  }).toPass()
  await expect(page.getByText(/^工程\d+$/)).toHaveCount(ProjectList.length)
})

test('a list keeps its filter for further pages while the user types a new keyword', async ({
  app,
  page,
}) => {
  const names = Array.from({ length: 45 }, (_, index) => `花盆${String(index + 1).padStart(2, '0')}`)
  await addGoods(app, Object.fromEntries(names.map((name) => [name, { stock: 1 }])))
  await app.open('erpGoodsStockBalance')
  const rows = page.getByText(/花盆\d\d$/)
  await expect(rows.first()).toBeVisible()
  await page.getByPlaceholder('请输入搜索关键词').fill('花盆07')
  await expect(async () => {
    await page.getByRole('status').scrollIntoViewIfNeeded()
    await expect(rows).toHaveCount(45, { timeout: 100 })
  }).toPass()
  expect(app.sent('GetStockBalance')).toHaveLength(3)
})

test('shows everything left in a package, also if part of it is used meanwhile', async ({ app, page }) => {
  const left = Array.from({ length: 45 }, (_, index) => `护理${index + 101}`)
  app.answer('SelectPackageProduct', ({ pageIndex, pageSize }: Record<string, any>) => ({
    RecordCount: left.length,
    ProductList: left
      .slice((pageIndex - 1) * pageSize, pageIndex * pageSize)
      .map((product_name) => ({ id: 7, sub_product_id: product_name.slice(2), product_name })),
  }))
  await app.open('memberCommonSelectPackage', { payee_id: 5 })
  const rows = page.getByText(/^护理\d+/)
  await expect(rows).toHaveCount(20)
  left.shift()
  await expect(async () => {
    await page.getByRole('status').scrollIntoViewIfNeeded()
    await expect(page.getByText(left.at(-1)!)).toBeVisible({ timeout: 100 })
  }).toPass()
  await expect(rows).toHaveText(left.map((name) => new RegExp(name)))
})
