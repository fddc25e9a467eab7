import { toast } from '@/shell/messages'
import { type PageName, openPage } from '@/shell/pages'
import type { Flag } from '@/shared/flagNames'
import { raiseReloadFlags } from './flags'
import type { ModuleKey } from '@/shared/rights'
import { categoryTypeCodes } from '@/shared/categoryTypes'
import { contractTypes, documentTypes } from '@/shared/documents'
import { debtSideCodes } from '@/shared/debts'
import { invoiceTypes } from '@/shared/invoices'
import { loanTypes } from '@/shared/loans'
import { moveDirections } from '@/shared/production'
import { productTypes } from '@/shared/comeTypes'
import { reportPeriods } from '@/shared/reports'
import { stockOrderTypes } from '@/shared/stock'
import { advanceSections } from '@/shared/advanceOperations'
import { equityTypes } from './recordPages'
import { getPms, isAdministrator } from './session'

// All functions of the app by their codes, for the home grid and the function menu. The first two digits of a code are the
// area of the function, the first four its group. This module is loaded only with these two pages.

/** Who can see a function: users with the `show` right to one of the modules, the administrator, all users or no user. */
export type FunctionRight = ModuleKey | ModuleKey[] | 'always' | 'never' | 'administrator'

type Row = [label: string, right: FunctionRight, page: PageName, query?: Record<string, string | number>]

const categories = (type: keyof typeof categoryTypeCodes) => ({ classifyType: categoryTypeCodes[type] })
const orders = { op_type: documentTypes.order, order_from: '' }
const returns = { op_type: documentTypes.return, order_from: '' }

const functions: Record<string, Row> = {
  1001001: ['应收款', 'receivable_list', 'receivableBill'],
  1001002: ['应付款', 'payable_list', 'payBill'],
  1001003: ['预收账户', 'prereceivable_list', 'advanceManage'],
  1001004: ['预付账户', 'prepayable_list', 'prepayManage'],
  1001005: ['更多记账', 'never', 'moreChargeAccount', { comeType: advanceSections.all }],
  1001006: ['定时记账', 'timing_list', 'timeBillManage'],
  1002001: ['支付账户', 'payment_account', 'payTypeManage'],
  1002002: ['初始余额', 'payment_account', 'payTypeInitial'],
  1002003: ['来往单位', 'customer_list', 'customer'],
  1002004: ['手续费设置', 'payment_account', 'handlingChargeManage'],
  1002005: ['流水回收站', 'total_flow', 'recycleManage'],
  1003001: ['收入分类', 'incometype_category_list', 'commonClassify', categories('income')],
  1003002: ['支出分类', 'expendituretype_category_list', 'commonClassify', categories('expense')],
  1003003: ['经手人管理', 'sponsor_category_list', 'commonClassify', categories('handler')],
  1003004: ['应收款分类', 'receivabletype_category_list', 'commonClassify', categories('receivable')],
  1003005: ['应付款分类', 'payabletype_category_list', 'commonClassify', categories('payable')],
  1003006: ['来往单位分类', 'customergroup_category_list', 'commonClassify', categories('counterpartyGroup')],
  1003007: ['来往单位标签', 'customertype_category_list', 'commonClassify', categories('counterpartyTag')],
  1003008: ['提成分类', 'commissiontype_category_list', 'commonClassify', categories('commission')],

  1101001: ['进销存', 'always', 'erpManage'],
  1101002: ['销售出货', 'stock_sale_list', 'erpSalesOrder', orders],
  1101003: ['销售退货', 'stock_sale_refund_list', 'erpSalesOrder', returns],
  1101004: ['采购进货', 'stock_purchase_list', 'erpPurchaseOrder', orders],
  1101005: ['采购退货', 'stock_purchase_refund_list', 'erpPurchaseOrder', returns],
  1101006: ['报价单', 'stock_quotation_list', 'erpSalesOfferOrder', orders],
  1101007: ['采购清单', 'stock_purchase_bill', 'erpPurchaseCar'],
  1102001: ['受益人', 'stock_sale_list', 'commonClassify', categories('beneficiary')],
  1102002: ['产品管理', 'stock_product_list', 'erpGoodsManage', { product_type: productTypes.goods }],
  1102003: ['服务管理', 'stock_product_list', 'erpGoodsManage', { product_type: productTypes.service }],
  1102004: ['组装与拆分', 'stock_product_list', 'erpGoodsManage', { product_type: productTypes.assembled }],
  1102005: ['库存流水', 'stock_inventory', 'erpGoodsStockWater'],
  1102006: ['库存预警', 'stock_forewarn', 'erpGoodsStockWarn'],
  1102007: ['序列号管理', 'stock_product_list', 'erpGoodsSNList'],
  1102008: ['序列号流水', 'stock_product_list', 'erpGoodsSNFlow'],
  1102009: ['库存余额', 'stock_balance', 'erpGoodsStockBalance'],
  1103001: ['其它入库', 'stock_inbound_list', 'erpOtherOrder', { op_type: stockOrderTypes.inbound }],
  1103002: ['其它出库', 'stock_outbound_list', 'erpOtherOrder', { op_type: stockOrderTypes.outbound }],
  1103003: ['库存调拨', 'stock_allocation', 'erpGoodsStockTransfer'],
  1103004: ['库存盘点', 'stock_check', 'erpGoodsStockTake'],
  1104002: ['产品分类', 'producttype_category_list', 'erpGoodsClassify'],
  1104003: ['仓库管理', 'stock_warehouse', 'erpWarehouse'],
  1104004: ['单位管理', 'stock_product_list', 'erpUnit'],
  1104005: ['渠道管理', 'channel_source_category_list', 'commonClassify', categories('channel')],
  1104006: ['服务分类', 'servicetype_category_list', 'commonClassify', categories('service')],
  1105001: ['进销存设置', 'stock_product_list', 'erpSetManage'],

  1201001: ['合同管理', 'contract_list', 'agreementManage'],
  1201002: ['销售合同', 'contract_list1', 'agreementList', { contract_type: contractTypes.sales }],
  1201003: [
    '销售合同出货',
    'contract_list1',
    'erpSalesOrder',
    { order_from: 'contract', op_type: documentTypes.order },
  ],
  1201004: ['采购合同', 'contract_list2', 'agreementList', { contract_type: contractTypes.purchase }],
  1201005: [
    '采购合同进货',
    'contract_list2',
    'erpPurchaseOrder',
    { order_from: 'contract', op_type: documentTypes.order },
  ],

  1301001: ['发票管理', 'invoice_list', 'invoiceManage'],
  1301002: ['销项发票', 'invoice_list', 'invoiceList', { invoice_type: invoiceTypes.output }],
  1301003: ['销项发票流水', 'invoice_list', 'invoiceListWater', { invoice_type: invoiceTypes.output }],
  1301004: ['进项发票', 'invoice_list', 'invoiceList', { invoice_type: invoiceTypes.input }],
  1301005: ['进项发票流水', 'invoice_list', 'invoiceListWater', { invoice_type: invoiceTypes.input }],
  1302001: ['发票类型', 'invoicetype_category_list', 'commonClassify', categories('invoiceType')],

  1401001: ['员工管理', 'employee_list', 'worker'],
  1401002: ['报销管理', 'reimbursement_list', 'declare'],
  1401003: ['员工借款', 'loan_list', 'workerLoanManage', { come_loan_type: loanTypes.loan }],
  1401004: ['备用金', 'petty_cash_list', 'workerLoanManage', { come_loan_type: loanTypes.pettyCash }],
  1401005: ['工资管理', 'payroll_list', 'wageManage'],
  1402001: ['部门管理', 'department_list', 'department'],
  1403001: ['外勤打卡', 'punch_list', 'outClockManage'],
  1403002: ['打卡员工', 'punch_employee_list', 'outClockWorders'],
  1403003: ['打卡规则', 'punch_rule_settings', 'outClockRules'],
  1403004: ['打卡地址', 'punch_rule_settings', 'outClockAddress'],

  1501001: ['项目管理', 'project_list', 'projectManage'],
  1501002: ['项目预算', 'budget_list', 'budgetManage'],

  1601001: ['股东管理', 'shareholder_category_list', 'commonClassify', categories('shareholder')],
  1601002: ['股东投资', 'investmentbonus_list', 'investmentBill', { selectType: equityTypes.investment }],
  1601003: ['股东分红', 'investmentbonus_list', 'investmentBill', { selectType: equityTypes.dividend }],

  1701000: ['统计报表', 'never', 'moreFunctionManage'],
  1701001: ['高级统计', 'statistics_advanced', 'rankStatistical'],
  1701002: ['日报表', 'statistics_advanced', 'periodStatisticalDeatil', { searchType: reportPeriods.day }],
  1701003: ['月报表', 'statistics_advanced', 'periodStatisticalDeatil', { searchType: reportPeriods.month }],
  1701004: ['年报表', 'statistics_advanced', 'periodStatisticalDeatil', { searchType: reportPeriods.year }],
  1702001: ['财务明细', 'finance_report', 'cashFlowManage'],
  1703001: [
    '应收报表',
    'statistics_receivablepayable',
    'debtStatistical',
    { db_type: debtSideCodes.receivable },
  ],
  1703002: [
    '应付报表',
    'statistics_receivablepayable',
    'debtStatistical',
    { db_type: debtSideCodes.payable },
  ],
  1703003: ['投资分红', 'investmentbonus_list', 'investmentBonusStatistical'],
  1703004: ['账户统计', 'payment_account', 'payTypeSearch'],
  1703005: ['应收账龄', 'receivable_aging', 'receivableAging'],
  1703006: ['应付账龄', 'payable_aging', 'payableAging'],
  1703007: ['利润报表', 'statistics_project_profit', 'profitStatistic'],
  1703008: ['营业额统计', 'statistics_turnover', 'turnoverStatistic'],
  1704001: ['产品畅销排行', 'stock_ranking_product', 'erpProductSalesRank'],
  1704002: ['来往单位贡献', 'stock_ranking_customer', 'erpCustomerRank'],
  1704003: ['员工业绩排行', 'stock_ranking_employee', 'erpEmployeeRank'],
  1704004: ['销售出货毛利', 'stock_sales_gross_profit', 'erpSalesGrossProfit'],
  1704005: ['入库产品汇总', 'stock_statistics_inbound', 'erpInboundSummary'],
  1704006: ['出库产品汇总', 'stock_statistics_outbound', 'erpOutboundSummary'],
  1704007: ['销售出货汇总', 'stock_sale_list', 'erpSalesShipmentSummary', { op_type: documentTypes.order }],
  1704008: [
    '销售退货汇总',
    'stock_sale_refund_list',
    'erpSalesShipmentSummary',
    { op_type: documentTypes.return },
  ],
  1704009: [
    '采购进货汇总',
    'stock_purchase_list',
    'erpPurchaseShipmentSummary',
    { op_type: documentTypes.order },
  ],
  1704010: [
    '采购退货汇总',
    'stock_purchase_refund_list',
    'erpPurchaseShipmentSummary',
    { op_type: documentTypes.return },
  ],
  1704011: ['项目统计', 'statistics_project_profit', 'projectStatistic'],
  1704012: ['部门统计', 'statistics_project_profit', 'departmentStatistic'],

  1801001: ['资产管理', 'asset_list', 'asset'],
  1801002: ['工作汇报', 'report_module_list', 'reportManage'],
  1801003: ['周期提醒', 'memorandum_list', 'task'],
  1801004: ['微信订阅', 'administrator', 'checkEmployeesList'],
  1801005: ['自定义属性', 'administrator', 'allAttribute'],
  1802001: ['提醒分类', 'tasktype_category_list', 'commonClassify', categories('reminder')],
  1802002: ['资产类别', 'assettype_category_list', 'commonClassify', categories('asset')],

  1901001: ['子账号管理', 'administrator', 'employees'],
  1901002: ['审核设置', 'administrator', 'auditList'],
  1901003: ['功能设置', 'administrator', 'role'],
  1901004: ['默认数据设置', 'always', 'defaultSet'],
  1901005: ['账本字段设置', 'administrator', 'customDataManage'],
  1901006: ['封账', 'account_seal', 'closeAccountManage'],
  1901007: ['导航栏设置', 'administrator', 'editorNavigationBar'],
  1901008: ['审核人分组', 'administrator', 'auditGroupManage'],

  2001001: ['视频教程', 'always', 'helpVideo'],

  2101000: ['生产管理', 'never', 'moreFunctionManage'],
  2101001: ['生产任务', 'production_task', 'mrpTaskManage'],
  2101002: ['委外加工', 'production_task', 'mrpOutTaskManage'],
  2101003: ['BOM管理', 'production_bom', 'mrpGoodsBomManage'],
  2101004: ['工序管理', 'production_process', 'mrpProcedureManage'],
  2101005: ['快速生产', 'production_task', 'mrpFastTaskManage'],
  2102001: ['领料记录', 'production_task', 'mrpMaterialReceiveRecord', { op_type: moveDirections.forward }],
  2102002: ['退料记录', 'production_task', 'mrpMaterialReceiveRecord', { op_type: moveDirections.back }],
  2102003: ['用料记录', 'production_task', 'mrpMaterialUseRecord'],
  2103001: ['计件工资', 'production_piecework', 'mrpTaskWage'],
  2103002: ['计时工资', 'production_timework', 'mrpTaskTimeWage'],

  2201001: ['会员中心', 'always', 'memberManage'],
  2201002: ['收银台', 'billing_cashier', 'memberManageSearch'],
  2201003: ['会员管理', 'member_list', 'memberListManage'],
  2201004: ['套餐管理', 'package_list', 'memberPackageManage'],
  2202001: ['销售开单', 'member_sale_list', 'memberSalesOrder', orders],
  2202002: ['余额流水', 'account_flow', 'memberBalanceManage'],
  2202003: ['积分流水', 'integral_flow', 'memberCreditManage'],
  2202004: ['充值记录', 'recharge_list', 'memberRechargeManage'],
  2202005: ['套餐消费', 'package_list', 'memberPackageConsumeRecord'],
  2202006: ['消费记录', 'consume_list', 'memberConsumeRecords'],
  2203001: ['积分设置', 'member_setting', 'memberCreditSet'],
  2203002: ['会员等级', 'level_list', 'memberGradeManage'],
  2203003: ['门店管理', 'shop_list', 'memberShopManage'],
  2203004: ['门店权限', 'shop_authority', 'memberShopPermissManage'],

  2501001: ['审批中心', 'always', 'checkBillNumberManage'],
  2501002: ['全部待审批', 'always', 'checkBillList', { audit_type_id: 0, audit_type_name: '全部待审批' }],

  2602001: ['审批模板', 'workflow_module_list', 'workflowModuleManage'],

  all: ['全部', 'never', 'moreFunctionManage'],
}

/** Functions for which the home grid requires another right than the menu. */
const homeRights: Record<string, FunctionRight> = {
  1001005: ['prereceivable_list', 'prepayable_list'],
  1101001: [
    'stock_product_list',
    'stock_sale_list',
    'stock_purchase_list',
    'stock_inbound_list',
    'stock_outbound_list',
  ],
  1302001: 'never',
  1701000: 'always',
  1704012: 'never',
  1901005: 'never',
  1901008: 'never',
  2101000: [
    'production_task',
    'production_bom',
    'production_process',
    'production_piecework',
    'production_timework',
  ],
  all: 'always',
}

/** Flags that make the function menu open at a certain bar, by the function that opens it. */
const menuFlags: Record<string, Flag> = { 1701000: 'more_is_report', 2101000: 'more_is_mrp_task' }

/** Settings for sales, purchases and stock. All users may see this function, but only administrators can open it. */
const tradeSettingsCode = '1105001'

export const functionCodes = Object.keys(functions)
export const functionLabel = (code: string) => functions[code]?.[0] ?? ''

/** Returns who can see a function in the menu. */
export const menuRight = (code: string): FunctionRight => functions[code]?.[1] ?? 'never'
/** Returns who can see a function on the home grid. */
export const homeRight = (code: string): FunctionRight => homeRights[code] ?? menuRight(code)

/**
 * Returns whether the user has the right to a function. `right` is one of:
 * - 'always', 'never' or 'administrator'
 * - a module that the user must be allowed to see
 * - several modules, of which the user must be allowed to see at least one
 */
export function hasRight(right: FunctionRight) {
  if (right === 'always' || right === 'never') return right === 'always'
  if (right === 'administrator') return isAdministrator()
  return [right].flat().some((module) => getPms(module, 'show') === 1)
}
export const canShowOnHome = (code: string) => hasRight(homeRight(code))

/** A tile of the home grid, as the service stores it. */
export interface HomeTile {
  module_id: string
  module_name: string
}
/** The home grid of users who haven't arranged their own. */
export const defaultTiles: HomeTile[] = [
  '1001001',
  '1001002',
  '1002001',
  '1101001',
  '1001003',
  '1001004',
  '1002003',
  '1201002',
  '1301002',
  '1501001',
  '1501002',
  '1401001',
  '1401002',
  '1401003',
  '1401004',
  '1702001',
].map((code) => ({ module_id: code, module_name: functionLabel(code) }))
/** Returns the tiles that the user has arranged, or the default ones. Converts their function codes back to strings. */
export const tilesOrDefault = (stored?: HomeTile[]): HomeTile[] =>
  stored?.length ? stored.map((tile) => ({ ...tile, module_id: String(tile.module_id) })) : defaultTiles

/**
 * Opens the page of a menu function by its code, such as '1001001'. Call it only if the user has the right to the function.
 * Does nothing for an unknown code.
 */
export function openFunction(code: string) {
  const found = functions[code]
  if (!found) return
  if (code === tradeSettingsCode && !isAdministrator()) return toast('本账号暂无权限')
  if (menuFlags[code]) raiseReloadFlags(menuFlags[code])
  const [_label, _right, page, query] = found
  openPage(page, query)
}
