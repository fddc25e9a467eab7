import type { PageName } from '@/shell/pages'
import {
  type FunctionRight,
  functionCodes,
  hasRight,
  homeRight,
  functionLabel,
  menuRight,
} from './functionCodes'

// The function menu. It has three levels: bars, the groups of a bar, and the entries of a group.

export interface MenuEntry {
  /** Code of the function, or id of the template that the entry opens. */
  bar_id: string
  item_name: string
  icon: string
  /** Icon on the home grid. Missing if the function can't be placed there. */
  icon2?: string
  right: FunctionRight
  /** The page to open, for entries without a function code. */
  opens?: [page: PageName, query: Record<string, string | number>]
}
export interface MenuGroup {
  bar_id: number
  bar_name: string
  item_list: MenuEntry[]
  /** Lines of text below the entries. */
  notes: string[]
}
export interface MenuBar {
  bar_id: number
  bar_name: string
  child: MenuGroup[]
}

const iconPath = (name: string | number) => `/static/navbar/${name}.png`

const entry = (code: string): MenuEntry => ({
  bar_id: code,
  item_name: functionLabel(code),
  icon: iconPath(code),
  ...(homeRight(code) !== 'never' && { icon2: `/static/home_icon/${code}.png` }),
  right: menuRight(code),
})

const bar = (bar_id: number, bar_name: string, ...child: MenuGroup[]): MenuBar => ({
  bar_id,
  bar_name,
  child,
})
const group = (bar_id: number, bar_name: string, item_list: MenuEntry[], ...notes: string[]): MenuGroup => ({
  bar_id,
  bar_name,
  item_list,
  notes,
})
const entries = (codes: string) => codes.split(' ').map(entry)
/** Entries for all functions whose codes start with these digits. */
const entriesStartingWith = (digits: number) =>
  functionCodes.filter((code) => code.startsWith(`${digits}`)).map(entry)

const reportNote = '温馨提示: 汇报添加只能员工通过 【员工微信小程序】 才能添加汇报信息'

/** Ids of the bars that also have an entry for each template of the company. */
const templateBars = { workReports: 23, approvalForms: 26 } as const

/** The whole menu: daily business first, then staff and members, settings last. */
export const menuTable: MenuBar[] = [
  bar(
    10,
    '财务',
    group(1001, '往来账款', entriesStartingWith(1001)),
    group(1002, '账户与单位', entriesStartingWith(1002)),
    group(1601, '股东', entriesStartingWith(1601)),
    group(1003, '财务分类', entriesStartingWith(1003)),
  ),
  bar(
    11,
    '进销存',
    group(1101, '销售与采购', entriesStartingWith(1101)),
    group(1102, '产品与服务', entries('1102002 1102003 1102004 1102007 1102008')),
    group(1103, '库存', entries('1102009 1102005 1102006 1103004 1103003 1103001 1103002')),
    group(1104, '基础资料', entries('1104002 1104006 1104003 1104004 1104005 1102001 1105001')),
  ),
  bar(
    17,
    '统计报表',
    group(1702, '经营报表', entries('1702001 1703007 1703008 1704011 1704012')),
    group(1701, '账单报表', entries('1701002 1701003 1701004 1701001')),
    group(1703, '资产报表', entries('1703001 1703002 1703005 1703006 1703004 1703003')),
    group(
      1704,
      '进销存报表',
      entries('1704004 1704001 1704002 1704003 1704007 1704008 1704009 1704010 1704005 1704006'),
    ),
  ),
  bar(25, '审批中心', group(2501, '审批', entriesStartingWith(2501))),
  bar(12, '合同', group(1201, '合同', entriesStartingWith(1201))),
  bar(13, '发票', group(1301, '发票', entriesStartingWith(13))),
  bar(18, '项目', group(1501, '项目', entriesStartingWith(1501))),
  bar(
    14,
    '员工',
    group(1401, '员工', entries('1401001 1402001 1401002 1401003 1401004 1401005')),
    group(1403, '外勤打卡', entriesStartingWith(1403)),
  ),
  bar(
    22,
    '会员',
    group(2201, '会员', entriesStartingWith(2201)),
    group(2202, '会员记录', entriesStartingWith(2202)),
    group(2203, '会员设置', entriesStartingWith(2203)),
  ),
  bar(
    21,
    '生产',
    group(
      2101,
      '生产',
      entries('2101001 2101005 2101002 2101003 2101004'),
      '快速生产 : 没有工序、计件、计时等流程',
      '生产任务 : 包含工序、计件、计时等流程',
    ),
    group(2102, '物料记录', entriesStartingWith(2102)),
    group(2103, '生产工资', entriesStartingWith(2103)),
  ),
  bar(templateBars.workReports, '工作汇报', group(2303, '模板', entries('1801002'), reportNote)),
  bar(templateBars.approvalForms, '审批表单', group(2602, '模板', entries('2602001'))),
  bar(15, '提醒', group(1803, '提醒', entries('1801003 1802001'))),
  bar(24, '资产', group(1801, '资产', entries('1801001 1802002'))),
  bar(
    19,
    '系统设置',
    group(1901, '系统设置', [...entriesStartingWith(1901), ...entries('1801005 1801004')]),
    group(2001, '帮助', entriesStartingWith(2001)),
  ),
]

/** An enabled template for work reports or approval forms. */
export interface Template {
  id: number | string
  module_name: string
}
const templateEntries = (templates: Template[], right: FunctionRight, page: PageName, extra = {}) =>
  templates.map(({ id, module_name }, index): MenuEntry => ({
    bar_id: String(id),
    item_name: module_name,
    icon: iconPath(`hb_${Math.min(index + 1, 13)}`),
    right,
    opens: [page, { ...extra, module_id: id, module_name }],
  }))
const templateSettings = (code: string): MenuEntry => ({
  ...entry(code),
  item_name: '模板管理',
  icon: iconPath(1801002),
})

const reportGroups = (templates: Template[]) => [
  group(2301, '汇报项', templateEntries(templates, 'report_list', 'reportList')),
  group(2303, '模板', [templateSettings('1801002')], reportNote),
]

const allForms: MenuEntry = {
  bar_id: '2601001',
  item_name: '全部审批',
  icon: iconPath(1801002),
  right: 'workflow_instance_list',
  opens: ['workflowList', { is_all: 1, module_name: '全部审批' }],
}
const workflowGroups = (templates: Template[]) => [
  group(2601, '审批项', [
    allForms,
    ...templateEntries(templates, 'workflow_instance_list', 'workflowList', { is_all: 0 }),
  ]),
  group(2602, '模板', [templateSettings('2602001')]),
]

/** An area of the book's top navigation. */
export interface TopNavigation {
  nav_name: string
  nav_title: string
  /** 1 if the area is switched off in this book. */
  is_lock: number | string
}
/** Ids of the bars that disappear when an area is switched off, by the name of the area. */
const barsByArea: Record<string, number> = {
  sys_finance: 10,
  stock_main: 11,
  contract_main: 12,
  invoice_main: 13,
  employee_main: 14,
  memorandum_main: 15,
  statistics_main: 17,
  production: 21,
  member: 22,
  report_main: templateBars.workReports,
  asset_main: 24,
  workflow_main: templateBars.approvalForms,
}

/** Data from the services that changes the menu. Missing until it has been loaded. */
export interface MenuData {
  reports?: Template[]
  workflows?: Template[]
  top_nav_list?: TopNavigation[]
}

/**
 * Returns the function menu, grouped by area. Contains only entries that the user has the right to see, and no empty areas.
 * - `reports` and `workflows`: form templates. Each becomes an entry.
 * - `top_nav_list`: the areas of the book. Those that are switched off (`is_lock` 1) are left out.
 */
export function visibleMenu({ reports, workflows, top_nav_list = [] }: MenuData = {}): MenuBar[] {
  const hiddenBarIds = top_nav_list
    .filter(({ is_lock }) => is_lock === 1)
    .map(({ nav_name }) => barsByArea[nav_name])
  const templateGroupsByBar: Record<number, MenuGroup[] | undefined> = {
    [templateBars.workReports]: reports && reportGroups(reports),
    [templateBars.approvalForms]: workflows && workflowGroups(workflows),
  }
  return menuTable
    .filter(({ bar_id }) => !hiddenBarIds.includes(bar_id))
    .map((bar) => ({
      ...bar,
      child: (templateGroupsByBar[bar.bar_id] ?? bar.child).map(removeHiddenEntries).filter(hasEntries),
    }))
    .filter(({ child }) => child.length > 0)
}
const removeHiddenEntries = (group: MenuGroup) => ({
  ...group,
  item_list: group.item_list.filter(({ right }) => hasRight(right)),
})
const hasEntries = ({ item_list }: MenuGroup) => item_list.length > 0
