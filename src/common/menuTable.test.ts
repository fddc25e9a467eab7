import { existsSync } from 'node:fs'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { functionCodes, homeRight, menuRight, openFunction, canShowOnHome } from './functionCodes'
import { type MenuBar, type MenuData, menuTable, visibleMenu } from './menuTable'
import { emptyStorage, signIn } from './session.fixture'

vi.mock('@/shell/messages', () => ({ toast: vi.fn() }))
vi.mock('@/shell/pages', () => ({ openPage: vi.fn() }))

beforeEach(() => {
  emptyStorage()
  vi.clearAllMocks()
})

const items = (bars: MenuBar[]) => bars.flatMap(({ child }) => child.flatMap(({ item_list }) => item_list))
const codes = (bars: MenuBar[]) => items(bars).map(({ bar_id }) => bar_id)
const barIds = (data?: MenuData) => visibleMenu(data).map(({ bar_id }) => bar_id)
const groupsOf = (id: number, data: MenuData) =>
  visibleMenu(data).find(({ bar_id }) => bar_id === id)?.child ?? []

it('contains every function, and an icon for each', () => {
  const homeOnly = functionCodes.filter((code) => menuRight(code) === 'never' && code !== '1001005')
  expect([...codes(menuTable), ...homeOnly].toSorted()).toEqual(functionCodes.toSorted())
  const home = functionCodes.filter((code) => homeRight(code) !== 'never')
  const pictures = [
    ...items(menuTable).map(({ icon }) => icon),
    ...home.map((code) => `/static/home_icon/${code}.png`),
  ]
  expect(pictures.filter((path) => !existsSync(`public${path}`))).toEqual([])
})

describe('the home grid', () => {
  const everybody = ['all', '1701000', '1901004', '2001001', '2201001', '2501001', '2501002']
  const administrators = ['1801004', '1801005', '1901001', '1901002', '1901003', '1901007']
  const shown = () => functionCodes.filter(canShowOnHome).toSorted()

  it('shows each user the functions that the rights allow', () => {
    signIn()
    expect(shown()).toEqual(everybody.toSorted())
    signIn({}, { UserType: '1' })
    expect(shown()).toEqual([...everybody, ...administrators].toSorted())
    signIn({ receivable_list: 'show', payable_list: 'add' })
    expect(shown()).toEqual([...everybody, '1001001'].toSorted())
  })
  it.each([
    ['production_bom', '2101000'],
    ['stock_inbound_list', '1101001'],
    ['prepayable_list', '1001005'],
  ] as const)('shows an area to a user who only has the right %s', (module, code) => {
    signIn()
    expect(canShowOnHome(code)).toBe(false)
    signIn({ [module]: 'show' })
    expect(canShowOnHome(code)).toBe(true)
  })
  it('hides unknown codes', () => {
    signIn({}, { UserType: 1 })
    expect(['', '9999999', '1901005'].map(canShowOnHome)).toEqual([false, false, false])
  })
})

describe('the function menu', () => {
  it('hides what the user may not open, and empty groups and bars', () => {
    signIn({ invoicetype_category_list: 'show', prereceivable_list: 'show' })
    const menu = visibleMenu()
    expect(codes(menu)).toEqual([
      '1001003',
      '1101001',
      '2501001',
      '2501002',
      '1302001',
      '2201001',
      '1901004',
      '2001001',
    ])
    expect(
      menu.every(({ child }) => child.length === 1 || child.every(({ item_list }) => item_list.length)),
    ).toBe(true)
  })

  it('hides the bars that are switched off in the book', () => {
    signIn({ report_list: 'show' }, { UserType: 1 })
    const lock = (nav_name: string, is_lock: number | string) => ({ nav_name, nav_title: '', is_lock })
    const reports = [{ id: 5, module_name: '日报' }]
    expect(barIds({ reports })).toEqual([11, 25, 22, 23, 19])
    const top_nav_list = [
      lock('report_main', 1),
      lock('stock_main', 1),
      lock('member', 0),
      lock('unheard_of', 1),
    ]
    expect(barIds({ reports, top_nav_list })).toEqual([25, 22, 19])
  })

  it('has an entry for each template, with thirteen different icons', () => {
    signIn({ report_list: 'show' })
    const reports = Array.from({ length: 14 }, (_, index) => ({ id: index + 1, module_name: `模板${index}` }))
    const [group, ...others] = groupsOf(23, { reports })
    expect(others).toEqual([])
    expect(group!.item_list.slice(11).map(({ icon }) => icon)).toEqual([
      '/static/navbar/hb_12.png',
      '/static/navbar/hb_13.png',
      '/static/navbar/hb_13.png',
    ])
    expect(group!.item_list[0]!.opens).toEqual(['reportList', { module_id: 1, module_name: '模板0' }])
  })

  it('separates filling in templates from managing them', () => {
    const workflows = [{ id: 1, module_name: '请假' }]
    const groups = () => groupsOf(26, { workflows }).map(({ bar_id }) => bar_id)
    signIn({ workflow_module_list: 'show' })
    expect(groups()).toEqual([2602])
    signIn({ workflow_instance_list: 'show' })
    expect(groups()).toEqual([2601])
    signIn({ report_module_list: 'show' })
    expect(groupsOf(23, { reports: [] }).map(({ bar_id }) => bar_id)).toEqual([2303])
  })
})

describe('opening a function', () => {
  it('opens its page, or its bar of the menu', () => {
    for (const code of ['1401004', 'all', '2101000', '9999999']) openFunction(code)
    expect(vi.mocked(openPage).mock.calls).toEqual([
      ['workerLoanManage', { come_loan_type: 2 }],
      ['moreFunctionManage', undefined],
      ['moreFunctionManage', undefined],
    ])
    expect([storage.get('more_is_mrp_task'), storage.get('more_is_report')]).toEqual([1, ''])
  })
  it('opens the trade settings only for the administrator', () => {
    signIn({ stock_product_list: 'show' })
    openFunction('1105001')
    expect(toast).toHaveBeenCalledWith('本账号暂无权限')
    expect(openPage).not.toHaveBeenCalled()
    signIn({}, { UserType: 1 })
    openFunction('1105001')
    expect(openPage).toHaveBeenCalledWith('erpSetManage', undefined)
  })
})
