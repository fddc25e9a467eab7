import type { Flag } from './flagNames'
import type { ModuleKey } from './rights'

/** A type of category. Each book has a list of categories for each type. */
export interface CategoryType {
  /** Value of `category_type` in requests. */
  type: string
  title: string
  /** Name of a single category in its editor, if it isn't the title. */
  entry?: string
  /** Whether categories can have subcategories. Only those of income and expenses can. */
  levels?: true
  /** Module whose rights are needed for the list. */
  module?: ModuleKey
  /** Module of the records that use the categories. Users who may add such records may also add a category. */
  usedIn?: ModuleKey
  /** Reload flags to raise after a change, in addition to `sync_classify`. */
  flags: Flag[]
}

/** All category types by their code in page queries (`classifyType`). */
export const categoryTypes: Record<number, CategoryType> = {
  1: {
    type: 'incometype',
    title: '收入分类',
    levels: true,
    module: 'incometype_category_list',
    usedIn: 'income_list',
    flags: ['sync_incometype', 'sync_incometype_list_tag'],
  },
  2: {
    type: 'expendituretype',
    title: '支出分类',
    levels: true,
    module: 'expendituretype_category_list',
    usedIn: 'expenditure_list',
    flags: ['sync_expendituretype', 'sync_expendituretype_tag'],
  },
  4: {
    type: 'sponsor',
    title: '经手人管理',
    module: 'sponsor_category_list',
    usedIn: 'income_list',
    flags: ['sync_sponsor'],
  },
  5: {
    type: 'tasktype',
    title: '提醒分类',
    module: 'tasktype_category_list',
    usedIn: 'memorandum_list',
    flags: ['sync_tasktype'],
  },
  6: {
    type: 'customertype',
    title: '来往单位身份标签',
    module: 'customertype_category_list',
    usedIn: 'customer_list',
    flags: ['sync_customertype'],
  },
  7: {
    type: 'customergroup',
    title: '来往单位分类',
    module: 'customergroup_category_list',
    usedIn: 'customer_list',
    flags: ['sync_customergroup'],
  },
  8: {
    type: 'receivabletype',
    title: '应收款分类',
    module: 'receivabletype_category_list',
    usedIn: 'receivable_list',
    flags: ['sync_receivabletype'],
  },
  9: {
    type: 'payabletype',
    title: '应付款分类',
    module: 'payabletype_category_list',
    usedIn: 'payable_list',
    flags: ['sync_payabletype'],
  },
  10: {
    type: 'assettype',
    title: '资产类别',
    module: 'assettype_category_list',
    usedIn: 'asset_list',
    flags: ['sync_assettype'],
  },
  11: {
    type: 'shareholder',
    title: '股东管理',
    entry: '股东信息',
    module: 'shareholder_category_list',
    flags: ['sync_shareholder'],
  },
  12: { type: 'beneficiary', title: '受益人', entry: '受益人信息', flags: ['sync_beneficiary'] },
  13: {
    type: 'channel_source',
    title: '渠道管理',
    entry: '渠道信息',
    module: 'channel_source_category_list',
    flags: ['sync_channel_source'],
  },
  14: { type: 'servicetype', title: '服务分类', module: 'servicetype_category_list', flags: [] },
  15: { type: 'commissiontype', title: '提成分类', module: 'commissiontype_category_list', flags: [] },
  16: {
    type: 'invoicetype',
    title: '发票类型',
    module: 'invoicetype_category_list',
    flags: ['sync_invoicetype'],
  },
}
