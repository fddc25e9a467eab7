// Build settings: fixed when the app is built, read by name everywhere.

// The local service reads the permission keys from here too, where no build has set an environment.
const env: Partial<ImportMetaEnv> = import.meta.env ?? {}

/** Empty: the services live where the app came from. */
const host: string = env.VITE_SERVICE_HOST ?? ''
/** The same as a whole address, for links that leave the app. */
export const webHost: string = host || (globalThis.location?.origin ?? '')

export const UserServiceUrl = `${host}/UserService.ashx`
export const FinanceServiceUrl = `${host}/FinanceService.ashx`
export const CategoryServiceUrl = `${host}/CategoryService.ashx`
export const CustomerServiceUrl = `${host}/CustomerService.ashx`
export const StockServiceUrl = `${host}/StockService.ashx`
export const ProductionServiceUrl = `${host}/ProductionService.ashx`
export const MemberServiceUrl = `${host}/MemberService.ashx`
export const ContractInvoiceServiceUrl = `${host}/ContractInvoiceService.ashx`
export const ProjectServiceUrl = `${host}/ProjectService.ashx`
export const EmployeeServiceUrl = `${host}/EmployeeService.ashx`
export const WorkflowServiceUrl = `${host}/WorkflowService.ashx`
export const InvestmentBonusServiceUrl = `${host}/InvestmentBonusService.ashx`
export const ReportServiceUrl = `${host}/ReportService.ashx`
export const MemorandumServiceUrl = `${host}/MemorandumService.ashx`
export const AssetServiceUrl = `${host}/AssetService.ashx`
export const FeedbackServiceUrl = `${host}/FeedbackService.ashx`
export const ArticleServiceUrl = `${host}/ArticleService.ashx`
export const AppServiceUrl = `${host}/AppService.ashx`

/** Pages for a web view: the place picker, and the viewer of the point that the query names. */
export const MapAddressSelectUrl = `${host}/amap/mapAddressSelect.aspx`
export const MapAddressUrl = `${host}/amap/mapAddress.aspx`

/** Shows a record to whoever has a link to it with its key. */
export const sharedPagesUrl = `${webHost}/cashshare/index.html`

/** How the app names itself to the services. */
export const appAccount = 'rdq-mp'
export const appPassword: string = env.VITE_APP_PASSWORD ?? ''

/** Rows per page of every paged list. */
export const ComonPageSize = 20
/** What the update check reports; the installed app's own version is another matter. */
export const version = 2.79
/** Who signs in under this name reviews the app for a store: some entries and hints are hidden. */
export const reviewAccount: string = env.VITE_REVIEW_ACCOUNT ?? ''

export const helpManualUrl = `${host}/manual/index.html`
export const helpVideoUrl = `${host}/manual/video.mp4`
export const desktopUrl = `${webHost}/manual/desktop.html`
export const packagePageUrl = `${webHost}/download/index.html`
/** The app's names in the app stores. */
export const storeIds = { ios: '0000000000', android: 'com.orvenla.books' }
export const rightsNotice = ['Orvenla 版权所有', 'All Rights Reserved']

/** Stand until the service names others; the upgrade dialog offers the same. */
export const defaultContacts = {
  Tel1: '400-000-0000',
  Tel: '400-000-0000',
  QQ: '000000',
  Wechat: 'orvenla',
  Email: 'service@orvenla.example',
}
export const adviser = { name: '小欧', picture: '/static/common/adviser.png' }

// Keys that a page sets to 1 when it has changed what other pages show.
export const sync_statistic_summary = 'sync_statistic_summary'
export const sync_index_type = 'sync_index_type'
export const sync_company_vip_info = 'sync_company_vip_info'
export const update_me_info = 'update_me_info'
export const sync_income_bill = 'sync_income_bill'
export const sync_spend_bill = 'sync_spend_bill'

/** The modules that rights are granted for. */
export const moduleKeys = [
  'income_list',
  'expenditure_list',
  'receivable_list',
  'payable_list',
  'reimbursement_list',
  'customer_list',
  'prereceivable_list',
  'prepayable_list',
  'investmentbonus_list',
  'loan_list',
  'petty_cash_list',
  'project_list',
  'budget_list',
  'payment_account',
  'supplier_order',
  'timing_list',
  'memorandum_list',
  'employee_list',
  'payroll_list',
  'department_list',
  'punch_list',
  'punch_employee_list',
  'punch_rule_settings',
  'report_list',
  'report_module_list',
  'workflow_instance_list',
  'workflow_module_list',
  'asset_list',
  'finance_report',
  'statistics_receivablepayable',
  'statistics_asset',
  'statistics_advanced',
  'stock_ranking_product',
  'stock_ranking_customer',
  'stock_ranking_employee',
  'stock_sales_gross_profit',
  'stock_statistics_inbound',
  'stock_statistics_outbound',
  'receivable_aging',
  'stock_statistics_commission',
  'payable_aging',
  'stock_statistics_technical',
  'contract_sales_profit',
  'statistics_project_profit',
  'statistics_turnover',
  'stock_sale_list',
  'stock_sale_refund_list',
  'stock_purchase_list',
  'stock_purchase_refund_list',
  'stock_product_list',
  'stock_balance',
  'stock_inventory',
  'stock_warehouse',
  'stock_forewarn',
  'stock_inbound_list',
  'stock_allocation',
  'stock_outbound_list',
  'stock_check',
  'stock_quotation_list',
  'stock_purchase_bill',
  'contract_list',
  'invoice_list',
  'contract_list1',
  'contract_list2',
  'invoicetype_category_list',
  'production_task',
  'production_piecework',
  'production_timework',
  'production_process',
  'production_bom',
  'billing_cashier',
  'member_sale_list',
  'member_list',
  'package_list',
  'account_flow',
  'recharge_list',
  'integral_flow',
  'consume_list',
  'member_setting',
  'level_list',
  'shop_list',
  'shop_authority',
  'sponsor_category_list',
  'incometype_category_list',
  'expendituretype_category_list',
  'receivabletype_category_list',
  'payabletype_category_list',
  'customertype_category_list',
  'customergroup_category_list',
  'shareholder_category_list',
  'producttype_category_list',
  'servicetype_category_list',
  'channel_source_category_list',
  'rewardtype_category_list',
  'punishmenttype_category_list',
  'commissiontype_category_list',
  'assettype_category_list',
  'tasktype_category_list',
  'audit_setting',
  'account_seal',
  'book_list',
  'total_flow',
  'account_balance',
] as const
export type ModuleKey = (typeof moduleKeys)[number]

const commonOperations = ['show', 'view', 'add', 'edit', 'delete', 'audit'] as const
/** What a right allows; the finer ones belong to single modules. */
export type Operation =
  | (typeof commonOperations)[number]
  | 'viewfinanceinfo'
  | 'viewpurchaseprice'
  | 'viewsaleprice'
  | 'payment'
  | 'transfer'
  | 'balanceset'

type Constants<Key extends string> = { [K in Key as `pms_${K}`]: K }
/** Every key by its constant's name: `pms.pms_income_list` is 'income_list'. A literal is checked as well. */
export const pms = Object.fromEntries(
  [...moduleKeys, ...commonOperations].map((key) => [`pms_${key}`, key]),
) as Constants<ModuleKey | (typeof commonOperations)[number]>
