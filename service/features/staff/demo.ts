import { type LoanType, loanTypes, loanCategoryIds } from '../../../src/shared/loans'
import { auditModes } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
import { employeeStatuses } from '../../../src/shared/staff'
import { type ClientInput, type Book, type Kind, approveOrReject, auditSetting } from '../../core'
import type { SeedContext } from '../../sampleData'
import { account } from '../../records/masterData/accounts'
import { expenditure } from '../../records/money/bills'
import { category } from '../../records/masterData/categories'
import { project } from '../../records/masterData/projects'
import { type ExpenseClaim, reimbursement } from '../../records/money/expenseClaims'
import { employee } from '../../records/masterData/staff'
import { fundApply, loan, pettyCash } from '../../records/money/loans'
import { commission } from '../../records/deals/commissions'
import { payroll } from '../../records/production/wages'

// Expense claims, employee loans, fund requests and wages, with every status that the app knows.

/** A claim is paid from an account, or from the employee's petty cash as far as that suffices. */
type ClaimStatus = 'waits' | 'rejected' | 'granted' | 'paid' | 'pettyCash'
const claims: [
  ago: number,
  who: string,
  type: string,
  money: number,
  detail: string,
  end: ClaimStatus,
  project?: string,
][] = [
  [62, '陆远', '差旅费', 486.5, '拜访南山小学,往返车票和午餐', 'paid', '南山小学美术节'],
  [40, '江晚', '业务招待费', 268, '与海棠花艺商谈花艺市集', 'paid', '花艺市集'],
  [27, '周禾', '办公费', 1320, '门店收银纸、标签纸和打印机墨盒', 'pettyCash'],
  [19, '韩冬', '差旅费', 95, '打车单据缺少发票', 'rejected'],
  [9, '谢舟', '办公费', 159.9, '商城样品快递费', 'granted', '线上商城'],
  [6, '江晚', '差旅费', 342, '花艺市集场地勘察', 'granted', '花艺市集'],
  [2, '叶知秋', '业务招待费', 216, '校园活动志愿者用餐', 'waits', '南山小学美术节'],
  [1, '沈嘉言', '差旅费', 78.6, '送货停车费和过路费', 'waits', '云杉咖啡新店布置'],
]

const loans: [ago: number, who: string, category_id: number, money: number, remark: string][] = [
  [90, '陆远', loanCategoryIds.loan, 3000, '租房押金'],
  [60, '陆远', loanCategoryIds.repayment, 1000, '工资中扣还'],
  [30, '陆远', loanCategoryIds.repayment, 500, '工资中扣还'],
  [48, '韩冬', loanCategoryIds.loan, 1200, '家中急用'],
  [18, '韩冬', loanCategoryIds.repayment, 1200, '已还清'],
  [35, '周禾', loanCategoryIds.pettyCashTaken, 1000, '门店零星采购'],
  [12, '江晚', loanCategoryIds.pettyCashTaken, 2000, '花艺市集现场备用'],
  [4, '江晚', loanCategoryIds.pettyCashReturned, 600, '市集结束退回'],
]

const fundRequests: [ago: number, who: string, type: LoanType, money: number, detail: string, end: string][] =
  [
    [24, '韩冬', loanTypes.loan, 800, '搬家周转', 'rejected'],
    [15, '谢舟', loanTypes.pettyCash, 500, '商城样品采购', 'received'],
    [5, '沈嘉言', loanTypes.loan, 2000, '参加培训的学费', 'granted'],
    [3, '叶知秋', loanTypes.pettyCash, 800, '美术节现场物料', 'handed'],
    [1, '方至诚', loanTypes.pettyCash, 1500, '行政采购备用', 'waits'],
    [0, '许念', loanTypes.loan, 1000, '看病先垫付', 'waits'],
  ]

const employeeFields: Record<string, object> = {
  周禾: { education: '本科', job_id: 'A001', is_department_manager: 1, has_bind_wx: 1, nickname: '小禾' },
  陆远: { education: '大专', job_id: 'A002', has_bind_wx: 1, nickname: '远行', assist_add_sales: 1 },
  江晚: { education: '本科', job_id: 'B001', is_department_manager: 1, assist_add_expenditure: 1 },
}
const bank = { bank: '工商银行城东支行', bank_account: '6222000000000000118' }

/** Adds demo data: expense claims, employee loans, fund requests, payrolls and commissions. */
export function seedDemo({ administrator, daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(150))
  const { id: user_id, real_name: user_name } = administrator.user
  const audit_user_list = [{ user_id, user_name, audit_user_group_id: 0 }]
  for (const { approvalCode } of [reimbursement, fundApply])
    start.save(auditSetting, {
      workflow_type: approvalCode,
      is_one_approve: 1,
      audit_mode: auditModes.wholeBook,
      audit_user_list,
    })

  const findId = <S extends object>(kind: Kind<any>, where: S) => start.first(kind, where)!.id as number
  const employeeId = (real_name: string) => findId(employee, { real_name })
  const projectOf = (project_name?: string) => (project_name ? findId(project, { project_name }) : 0)
  const departmentOf = (employee_id: number) => start.get(employee, employee_id).department_id
  const handler = { sponsor_id: findId(category, { category_type: 'sponsor' }) }
  const payment = { paytype_id: findId(account, { paytype_name: '对公账号' }), ...handler }
  const decide = (kind: Kind, id: number, ago: number, auditType: '1' | '2', remark = '') =>
    approveOrReject(bookOn(daysAgo(ago)), kind, id, { auditType, remark })

  for (const [ago, who, category_id, money, remark] of loans.toSorted(([a], [b]) => b - a)) {
    const kind =
      category_id === loanCategoryIds.loan || category_id === loanCategoryIds.repayment ? loan : pettyCash
    bookOn(daysAgo(ago)).save(kind, {
      category_id,
      employee_id: employeeId(who),
      money,
      date: daysAgo(ago),
      remark,
      ...payment,
    })
  }

  for (const [ago, who, type, money, detail, end, project_name] of claims) {
    const employee_id = employeeId(who)
    const claim = bookOn(daysAgo(ago)).save(reimbursement, {
      employee_id,
      department_id: departmentOf(employee_id),
      category_id: findId(category, { category_type: 'expendituretype', category_name: type }),
      project_id: projectOf(project_name),
      money,
      date: daysAgo(ago),
      detail,
    })
    if (end === 'waits') continue
    const later = Math.max(ago - 1, 0)
    if (end === 'rejected') decide(reimbursement, claim.id, later, '2', '请补上发票后重新提交')
    else decide(reimbursement, claim.id, later, '1')
    if (end === 'paid' || end === 'pettyCash')
      payClaim(bookOn(daysAgo(later)), claim, { ...payment, is_petty_cash_offset: end === 'paid' ? 2 : 1 })
  }

  for (const [ago, who, fund_type, money, detail, end] of fundRequests) {
    const employee_id = employeeId(who)
    const request = bookOn(daysAgo(ago)).save(fundApply, { fund_type, employee_id, money, detail })
    if (end === 'waits') continue
    decide(fundApply, request.id, ago, end === 'rejected' ? '2' : '1')
    if (end !== 'handed' && end !== 'received') continue
    const record = {
      employee_id,
      money,
      remark: detail,
      date: daysAgo(ago),
      relation_id: request.id,
      ...payment,
    }
    bookOn(daysAgo(ago)).save(pettyCash, { category_id: loanCategoryIds.pettyCashTaken, ...record })
    bookOn(daysAgo(ago)).patch(fundApply, request.id, { is_received: end === 'received' ? 1 : 0 })
  }

  for (const [name, more] of Object.entries(employeeFields))
    start.patch(employee, employeeId(name), { ...bank, ...more })

  // Last month's wages are paid except for two employees. Later earnings aren't on a payroll yet.
  const month = daysAgo(30).slice(0, 7)
  const paid: Record<string, number> = { 江晚: 3000, 谢舟: 0 }
  const staff = start.all(employee, { where: { status: employeeStatuses.employed }, order: 'sort_id' })
  staff.forEach(({ id: employee_id, real_name }, index) => {
    const amount = 5200 + 180 * (index % 5)
    bookOn(daysAgo(8)).save(payroll, {
      employee_id,
      name: `${month}工资表`,
      year_month: month,
      date: daysAgo(8),
      amount,
      paid_amount: paid[real_name] ?? amount,
      project_id: real_name in paid ? projectOf(real_name === '江晚' ? '花艺市集' : '线上商城') : 0,
    })
  })
  const project_id = projectOf('花艺市集')
  for (const [ago, who, amount, status] of [
    [11, '陆远', 260, 1],
    [33, '沈嘉言', 180, 2],
  ] as const)
    bookOn(daysAgo(ago)).save(commission, {
      employee_id: employeeId(who),
      project_id,
      date: daysAgo(ago),
      amount,
      status,
      data_type_cn: '销售提成',
    })
}

/** Adds the expense bill that pays a claim. */
function payClaim(
  book: Book,
  claim: ExpenseClaim,
  billFields: ClientInput<(typeof expenditure)['shape']>,
): void {
  const { id: relation_id, money, detail, category_id, project_id, department_id } = claim
  const date = book.actor.now.slice(0, 10)
  const bill = {
    money,
    date,
    detail,
    category_id,
    project_id,
    department_id,
    relation_id,
    relation_type: billRelationTypes.expenseClaim,
  }
  book.save(expenditure, { ...bill, ...billFields })
}
