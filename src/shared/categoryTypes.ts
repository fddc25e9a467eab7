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

/** Codes of the category types in page queries (`classifyType`). */
export const categoryTypeCodes = {
  income: 1,
  expense: 2,
  handler: 4,
  reminder: 5,
  counterpartyTag: 6,
  counterpartyGroup: 7,
  receivable: 8,
  payable: 9,
  asset: 10,
  shareholder: 11,
  beneficiary: 12,
  channel: 13,
  service: 14,
  commission: 15,
  invoiceType: 16,
} as const
export type CategoryTypeCode = (typeof categoryTypeCodes)[keyof typeof categoryTypeCodes]

/** Status of a category or a handler (`status`). Forms don't offer hidden ones. */
export const categoryStatuses = { shown: 1, hidden: 2 } as const

/** All category types by their code in page queries (`classifyType`). */
export const categoryTypes: Record<number, CategoryType> = {
  [categoryTypeCodes.income]: {
    type: 'incometype',
    title: '收入分类',
    levels: true,
    module: 'incometype_category_list',
    usedIn: 'income_list',
    flags: ['sync_incometype', 'sync_incometype_list_tag'],
  },
  [categoryTypeCodes.expense]: {
    type: 'expendituretype',
    title: '支出分类',
    levels: true,
    module: 'expendituretype_category_list',
    usedIn: 'expenditure_list',
    flags: ['sync_expendituretype', 'sync_expendituretype_tag'],
  },
  [categoryTypeCodes.handler]: {
    type: 'sponsor',
    title: '经手人管理',
    module: 'sponsor_category_list',
    usedIn: 'income_list',
    flags: ['sync_sponsor'],
  },
  [categoryTypeCodes.reminder]: {
    type: 'tasktype',
    title: '提醒分类',
    module: 'tasktype_category_list',
    usedIn: 'memorandum_list',
    flags: ['sync_tasktype'],
  },
  [categoryTypeCodes.counterpartyTag]: {
    type: 'customertype',
    title: '来往单位身份标签',
    module: 'customertype_category_list',
    usedIn: 'customer_list',
    flags: ['sync_customertype'],
  },
  [categoryTypeCodes.counterpartyGroup]: {
    type: 'customergroup',
    title: '来往单位分类',
    module: 'customergroup_category_list',
    usedIn: 'customer_list',
    flags: ['sync_customergroup'],
  },
  [categoryTypeCodes.receivable]: {
    type: 'receivabletype',
    title: '应收款分类',
    module: 'receivabletype_category_list',
    usedIn: 'receivable_list',
    flags: ['sync_receivabletype'],
  },
  [categoryTypeCodes.payable]: {
    type: 'payabletype',
    title: '应付款分类',
    module: 'payabletype_category_list',
    usedIn: 'payable_list',
    flags: ['sync_payabletype'],
  },
  [categoryTypeCodes.asset]: {
    type: 'assettype',
    title: '资产类别',
    module: 'assettype_category_list',
    usedIn: 'asset_list',
    flags: ['sync_assettype'],
  },
  [categoryTypeCodes.shareholder]: {
    type: 'shareholder',
    title: '股东管理',
    entry: '股东信息',
    module: 'shareholder_category_list',
    flags: ['sync_shareholder'],
  },
  [categoryTypeCodes.beneficiary]: {
    type: 'beneficiary',
    title: '受益人',
    entry: '受益人信息',
    flags: ['sync_beneficiary'],
  },
  [categoryTypeCodes.channel]: {
    type: 'channel_source',
    title: '渠道管理',
    entry: '渠道信息',
    module: 'channel_source_category_list',
    flags: ['sync_channel_source'],
  },
  [categoryTypeCodes.service]: {
    type: 'servicetype',
    title: '服务分类',
    module: 'servicetype_category_list',
    flags: [],
  },
  [categoryTypeCodes.commission]: {
    type: 'commissiontype',
    title: '提成分类',
    module: 'commissiontype_category_list',
    flags: [],
  },
  [categoryTypeCodes.invoiceType]: {
    type: 'invoicetype',
    title: '发票类型',
    module: 'invoicetype_category_list',
    flags: ['sync_invoicetype'],
  },
}
