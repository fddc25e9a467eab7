import { approvalCodes } from '@/shared/approvals'
import { contractAmountTypes } from '@/shared/documents'
import { dateSortFields, sortDirections, numberingRules } from '@/shared/settings'
import { profitModes, projectFigureBases } from '@/shared/profit'
import { rightsModes } from '@/shared/users'
import type { Setting, SettingGroup } from '@/components/settings/settings'

type Options = Setting['options']

const sortFields: Options = [
  [dateSortFields.entryTime, '录入时间'],
  [dateSortFields.date, '账单时间'],
]
const sortTypes: Options = [
  [sortDirections.ascending, '正序'],
  [sortDirections.descending, '倒序'],
]
const contractAmountOptions: Options = [
  [contractAmountTypes.calculated, '按产品明细合计'],
  [contractAmountTypes.entered, '手动填写总额'],
]

/** Returns the settings for document numbers such as XS260315-0001: when the count starts again, and its digits. */
const numberingSettings = (prefix: 'finance' | 'order', label: string): Setting[] => [
  {
    field: `${prefix}_voucher_rule`,
    label,
    note: '( 每天、每月或每年从1开始编号,已有的编号不变 )',
    options: [
      [numberingRules.daily, '按日'],
      [numberingRules.monthly, '按月'],
      [numberingRules.yearly, '按年'],
    ],
  },
  {
    field: `${prefix}_voucher_year_length`,
    label: '年份位数',
    joined: true,
    options: [
      [2, '年份2位'],
      [4, '年份4位'],
    ],
  },
  {
    field: `${prefix}_voucher_id_length`,
    label: '流水号位数',
    joined: true,
    options: [
      [3, '流水3位'],
      [4, '4位'],
      [5, '5位'],
      [6, '6位'],
    ],
  },
]

/** The company's settings, by tab. */
export const settingTabs: { title: string; groups: SettingGroup[] }[] = [
  {
    title: '记账',
    groups: [
      {
        title: '仅录入人可修改',
        settings: [
          {
            field: 'bill_modify_only_self',
            label: '账单和单据',
            note: '开启后,只有录入人和管理员可以修改、删除',
          },
          { field: 'account_modify_only_self', label: '支付账户' },
          { field: 'memorandum_modify_only_self', label: '提醒' },
          { field: 'other_module_modify_only_self', label: '其它模块' },
        ],
      },
      {
        title: '重复账单',
        settings: [
          {
            field: 'is_duplicate_bill_judgment',
            label: '检查重复账单',
            note: '添加收入、支出时,以下内容都相同的账单会提示重复',
          },
          { field: 'duplicate_bill_judgment', label: '判断条件' },
        ],
      },
      {
        title: '编号',
        settings: [
          ...numberingSettings('finance', '财务凭证编号'),
          ...numberingSettings('order', '订单编号'),
        ],
      },
    ],
  },
  {
    title: '往来',
    groups: [
      {
        settings: [
          {
            field: 'receivable_payable_sort_field',
            label: '应收应付默认排序方式',
            options: sortFields,
          },
          { field: 'receivable_payable_sort_type', label: '排序方向', joined: true, options: sortTypes },
          {
            field: 'receivable_payable_cancellation_sort_field',
            label: '核销顺序',
            note: '( 收付款时,按此顺序核销未结清的账单 )',
            options: sortFields,
          },
          {
            field: 'receivable_payable_cancellation_sort_type',
            label: '核销顺序方向',
            joined: true,
            options: sortTypes,
          },
        ],
      },
      {
        settings: [
          {
            field: 'income_expenditure_offset_receivable_payable',
            label: '收支账单可对冲应收应付',
            note: '开启后,添加收入、支出时可以同时核销该单位的欠款',
          },
          {
            field: 'receivable_payable_balance_minus',
            label: '应收应付余额可为负数',
            note: '开启后,收付款可以超过未结清的金额,超出部分记为负数余额',
          },
        ],
      },
    ],
  },
  {
    title: '统计',
    groups: [
      {
        title: '项目',
        settings: [
          { field: 'project_include_inoutbound', label: '项目统计包含其它出入库' },
          {
            field: 'project_detail_show_type',
            label: '项目明细',
            options: [
              [projectFigureBases.deal, '按交易日期'],
              [projectFigureBases.payment, '按支付日期'],
            ],
          },
        ],
      },
      {
        title: '利润',
        settings: [
          {
            field: 'profit_statistics_mode',
            label: '利润统计方式',
            note: '( 权责发生制按账单发生计算,收付实现制按实际收付款计算 )',
            options: [
              [profitModes.accrual, '权责发生制'],
              [profitModes.cash, '收付实现制'],
            ],
          },
        ],
      },
      {
        title: '合同',
        settings: [
          { field: 'contract_audited_edit', label: '已审核合同可修改' },
          { field: 'sales_contract_amount_type', label: '销售合同金额', options: contractAmountOptions },
          { field: 'purchase_contract_amount_type', label: '采购合同金额', options: contractAmountOptions },
        ],
      },
    ],
  },
  {
    title: '其它',
    groups: [
      {
        title: '子账号',
        settings: [
          {
            field: 'user_manage_mode',
            label: '子账号权限',
            note: '( 按角色时,子账号的权限跟随其角色,没有角色的不能登录 )',
            options: [
              [rightsModes.perUser, '按账号设置'],
              [rightsModes.byRole, '按角色设置'],
            ],
          },
        ],
      },
      {
        title: '显示',
        settings: [
          { field: 'amount_thounsand_symbol', label: '金额显示千分符', note: '例如 12,345.00' },
          { field: 'is_sponsor_include_employee', label: '经手人可选择员工' },
          { field: 'is_app_contact_customer_service', label: '显示联系客服' },
        ],
      },
    ],
  },
]

/** The fields that can make two bills duplicates, with their codes. */
export const duplicateCriteria = [
  '金额',
  '账单日期',
  '往来单位',
  '支付账户',
  '项目',
  '部门',
  '经手人',
  '类别',
].map((label, value) => ({ label, value }))

/** Bills whose approvers can be set, with their approval codes. */
export const approvalTypes = [
  [approvalCodes.income, '收入账单'],
  [approvalCodes.expense, '支出账单'],
  [approvalCodes.receivable, '应收款'],
  [approvalCodes.payable, '应付款'],
] as const

/** All fields of the form, in the order in which they are sent. */
export const settingFields = [
  'company_name',
  'address',
  'link_man',
  'tel',
  'bill_modify_only_self',
  'account_modify_only_self',
  'memorandum_modify_only_self',
  'other_module_modify_only_self',
  'finance_voucher_rule',
  'finance_voucher_id_length',
  'finance_voucher_year_length',
  'order_voucher_rule',
  'order_voucher_id_length',
  'order_voucher_year_length',
  'receivable_payable_sort_type',
  'receivable_payable_sort_field',
  'receivable_payable_cancellation_sort_field',
  'receivable_payable_cancellation_sort_type',
  'project_include_inoutbound',
  'income_expenditure_offset_receivable_payable',
  'project_detail_show_type',
  'is_app_contact_customer_service',
  'receivable_payable_balance_minus',
  'contract_audited_edit',
  'amount_thounsand_symbol',
  'is_sponsor_include_employee',
  'user_manage_mode',
  'profit_statistics_mode',
  'is_duplicate_bill_judgment',
  'duplicate_bill_judgment',
  'sales_contract_amount_type',
  'purchase_contract_amount_type',
]
