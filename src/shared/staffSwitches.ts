/** Permissions of an employee in the staff app. `start` is the value for a new employee. */
export const staffSwitches = [
  { field: 'login_mp', label: '登录小程序', start: 1 },
  { field: 'assist_add_income', label: '添加收入', start: 0 },
  { field: 'assist_add_expenditure', label: '添加支出', start: 0 },
  { field: 'assist_add_receivable', label: '添加应收款', start: 0 },
  { field: 'assist_add_payable', label: '添加应付款', start: 0 },
  { field: 'assist_add_customer', label: '添加来往单位', start: 0 },
  { field: 'assist_add_sales', label: '添加销售单', start: 0 },
  { field: 'assist_add_purchase', label: '添加采购单', start: 0 },
  { field: 'view_payroll', label: '查看工资条', start: 1 },
  { field: 'view_loan', label: '查看借款', start: 1 },
  { field: 'sales_payment', label: '销售单收款', start: 0 },
  { field: 'purchase_payment', label: '采购单付款', start: 0 },
  { field: 'is_report_target', label: '接收工作汇报', start: 0 },
  { field: 'is_department_manager', label: '部门主管', start: 0 },
  { field: 'add_reimbursement', label: '提交报销', start: 1 },
  { field: 'assist_add_contract', label: '添加合同', start: 0 },
  { field: 'contract_payment', label: '合同收付款', start: 0 },
  { field: 'assist_add_prereceivable', label: '添加预收款', start: 0 },
  { field: 'assist_add_prepayable', label: '添加预付款', start: 0 },
  { field: 'assist_add_quotation', label: '添加报价单', start: 0 },
] as const
export type StaffSwitch = (typeof staffSwitches)[number]['field']
