import type { ModuleKey, Operation } from '../../../src/shared/rights'
import { parseList, operationsOf, type Rights } from '../../core'

// Converts the rights of a user into the tree that the administrator edits, and back. The tree has three levels: groups,
// modules and operations.

type Group = Partial<Record<ModuleKey, string>>
type ModuleIn<Group> = Group extends Group ? keyof Group : never
/** Makes sure at compile time that each module is in a group. Otherwise, its rights couldn't be granted. */
const groupAllModules = <Groups extends Record<string, Group>>(
  groups: Groups & Record<Exclude<ModuleKey, ModuleIn<Groups[keyof Groups]>>, Group>,
): [title: string, modules: Group][] => Object.entries(groups)

const groups = groupAllModules({
  财务: {
    income_list: '收入账单',
    expenditure_list: '支出账单',
    receivable_list: '应收款',
    payable_list: '应付款',
    prereceivable_list: '预收款',
    prepayable_list: '预付款',
    customer_list: '来往单位',
    payment_account: '支付账户',
    account_balance: '账户余额',
    total_flow: '财务流水',
    timing_list: '定时记账',
    investmentbonus_list: '投资分红',
    account_seal: '封账',
    supplier_order: '供应商对账',
  },
  项目: { project_list: '项目管理', budget_list: '项目预算' },
  进销存: {
    stock_quotation_list: '报价单',
    stock_sale_list: '销售单',
    stock_sale_refund_list: '销售退货',
    stock_purchase_list: '采购单',
    stock_purchase_refund_list: '采购退货',
    stock_purchase_bill: '采购清单',
    stock_product_list: '产品管理',
    stock_balance: '库存余额',
    stock_inventory: '库存流水',
    stock_warehouse: '仓库管理',
    stock_forewarn: '库存预警',
    stock_inbound_list: '其他入库',
    stock_outbound_list: '其他出库',
    stock_allocation: '库存调拨',
    stock_check: '库存盘点',
  },
  合同发票: {
    contract_list: '合同管理',
    contract_list1: '销售合同',
    contract_list2: '采购合同',
    invoice_list: '发票管理',
  },
  员工: {
    employee_list: '员工管理',
    department_list: '部门管理',
    reimbursement_list: '报销',
    loan_list: '员工借款',
    petty_cash_list: '备用金',
    payroll_list: '工资单',
    punch_list: '外勤打卡',
    punch_employee_list: '打卡人员',
    punch_rule_settings: '打卡规则',
  },
  生产: {
    production_task: '生产任务',
    production_bom: '物料清单',
    production_process: '工序管理',
    production_piecework: '计件工资',
    production_timework: '计时工资',
  },
  会员: {
    billing_cashier: '收银开单',
    member_sale_list: '会员消费',
    member_list: '会员管理',
    package_list: '套餐管理',
    recharge_list: '充值记录',
    account_flow: '余额流水',
    integral_flow: '积分流水',
    consume_list: '核销记录',
    level_list: '会员等级',
    member_setting: '会员设置',
    shop_list: '门店管理',
    shop_authority: '门店权限',
  },
  办公: {
    workflow_instance_list: 'OA审批',
    workflow_module_list: '审批模板',
    report_list: '工作汇报',
    report_module_list: '汇报模板',
    memorandum_list: '提醒',
    asset_list: '资产管理',
  },
  统计: {
    finance_report: '财务报表',
    statistics_receivablepayable: '应收应付统计',
    receivable_aging: '应收账龄',
    payable_aging: '应付账龄',
    statistics_turnover: '营业额统计',
    statistics_project_profit: '项目利润',
    statistics_asset: '资产统计',
    statistics_advanced: '高级统计',
    contract_sales_profit: '合同利润',
    stock_sales_gross_profit: '销售毛利',
    stock_ranking_product: '产品排行',
    stock_ranking_customer: '客户排行',
    stock_ranking_employee: '员工排行',
    stock_statistics_inbound: '入库统计',
    stock_statistics_outbound: '出库统计',
    stock_statistics_commission: '提成统计',
    stock_statistics_technical: '安装费统计',
  },
  分类: {
    incometype_category_list: '收入分类',
    expendituretype_category_list: '支出分类',
    receivabletype_category_list: '应收分类',
    payabletype_category_list: '应付分类',
    sponsor_category_list: '经手人',
    customertype_category_list: '单位标签',
    customergroup_category_list: '单位分组',
    shareholder_category_list: '股东',
    producttype_category_list: '产品分类',
    servicetype_category_list: '服务分类',
    channel_source_category_list: '渠道来源',
    invoicetype_category_list: '发票类型',
    assettype_category_list: '资产分类',
    tasktype_category_list: '提醒分类',
    rewardtype_category_list: '奖励分类',
    punishmenttype_category_list: '处罚分类',
    commissiontype_category_list: '提成分类',
  },
  系统: { book_list: '账本管理', audit_setting: '审核设置' },
})

/** The operations that can be granted. There is no right to approve: approvers are chosen in the approval settings. */
type GrantedOperation = Exclude<Operation, 'audit'>
const grantedOperations = (module: ModuleKey) =>
  operationsOf(module).filter((operation): operation is GrantedOperation => operation !== 'audit')

const operations: Record<GrantedOperation, string> = {
  show: '显示',
  view: '查看',
  add: '添加',
  edit: '编辑',
  delete: '删除',
  transfer: '转账',
  balanceset: '调整余额',
  payment: '收付款',
  viewfinanceinfo: '查看金额',
  viewpurchaseprice: '查看进价',
  viewsaleprice: '查看售价',
}

interface Node {
  title: string
  type: string
  is_checked: number
  child?: Node[]
}
const parentNode = (title: string, type: string, child: Node[]): Node => ({
  title,
  type,
  is_checked: child.every(({ is_checked }) => is_checked) ? 1 : 0,
  child,
})

/** Returns the tree of all rights for a form. The granted `rights` are checked. */
export const buildRightsTree = (rights: Rights = {}): Node[] =>
  groups.map(([title, modules]) =>
    parentNode(
      title,
      '',
      (Object.entries(modules) as [ModuleKey, string][]).map(([module, name]) =>
        parentNode(
          name,
          module,
          grantedOperations(module).map((operation) => ({
            title: operations[operation],
            type: operation,
            is_checked: rights[module]?.[operation] === 1 ? 1 : 0,
          })),
        ),
      ),
    ),
  )

const parseNodes = (nodes: unknown = []): Node[] => parseList(nodes, 'role_values')

/**
 * Returns the rights that are checked in a rights tree. `json` is the tree as the form sends it. Without `json`, returns {}.
 */
export function parseRightsTree(json: string | undefined): Rights {
  const checkedRights = new Set(
    parseNodes(json ?? '').flatMap((group) =>
      parseNodes(group.child).flatMap((module) =>
        parseNodes(module.child)
          .filter(({ is_checked }) => Number(is_checked) === 1)
          .map(({ type: operation }) => `${module.type}.${operation}`),
      ),
    ),
  )
  // Only rights that exist are returned, whatever else the request contains.
  const allModules = groups.flatMap(([, modules]) => Object.keys(modules) as ModuleKey[])
  const rights: Rights = {}
  for (const module of allModules)
    for (const operation of grantedOperations(module))
      if (checkedRights.has(`${module}.${operation}`)) (rights[module] ??= {})[operation] = 1
  return rights
}
