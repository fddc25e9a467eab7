import { type ClientInput, type Book, type Kind, approveOrReject, auditSetting } from '../../core'
import type { SeedContext } from '../../sampleData'
import { account } from '../../records/basics/accounts'
import { expenditure } from '../../records/money/bills'
import { category } from '../../records/basics/categories'
import { project } from '../../records/basics/projects'
import { type Claim, reimbursement } from '../../records/money/claims'
import { payClaim } from '../../records/money/claimPayment'
import { employee } from '../../records/basics/staff'
import { fundApply, loan, pettyCash } from '../../records/money/loans'
import { commission } from '../../records/deals/commission'
import { payroll } from '../../records/making/wages'

// What the staff have spent, borrowed, applied for and earned, in every state that the app knows.

/** How a claim has ended: its bill pays it from an account, or as far as it goes from petty cash. */
type End = 'waits' | 'rejected' | 'granted' | 'paid' | 'pettyCash'
const claims: [
  ago: number,
  who: string,
  type: string,
  money: number,
  detail: string,
  end: End,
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
  [90, '陆远', 1, 3000, '租房押金'],
  [60, '陆远', 2, 1000, '工资中扣还'],
  [30, '陆远', 2, 500, '工资中扣还'],
  [48, '韩冬', 1, 1200, '家中急用'],
  [18, '韩冬', 2, 1200, '已还清'],
  [35, '周禾', 3, 1000, '门店零星采购'],
  [12, '江晚', 3, 2000, '花艺市集现场备用'],
  [4, '江晚', 5, 600, '市集结束退回'],
]

const applications: [ago: number, who: string, type: 1 | 2, money: number, detail: string, end: string][] = [
  [24, '韩冬', 1, 800, '搬家周转', 'rejected'],
  [15, '谢舟', 2, 500, '商城样品采购', 'received'],
  [5, '沈嘉言', 1, 2000, '参加培训的学费', 'granted'],
  [3, '叶知秋', 2, 800, '美术节现场物料', 'handed'],
  [1, '方至诚', 2, 1500, '行政采购备用', 'waits'],
  [0, '许念', 1, 1000, '看病先垫付', 'waits'],
]

const people: Record<string, object> = {
  周禾: { education: '本科', job_id: 'A001', is_department_manager: 1, has_bind_wx: 1, nickname: '小禾' },
  陆远: { education: '大专', job_id: 'A002', has_bind_wx: 1, nickname: '远行', assist_add_sales: 1 },
  江晚: { education: '本科', job_id: 'B001', is_department_manager: 1, assist_add_expenditure: 1 },
}
const bank = { bank: '工商银行城东支行', bank_account: '6222000000000000118' }

export function seedDemo({ administrator, daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(150))
  const { id: user_id, real_name: user_name } = administrator.user
  const audit_user_list = [{ user_id, user_name, audit_user_group_id: 0 }]
  for (const { approvalCode: approval } of [reimbursement, fundApply])
    start.save(auditSetting, { workflow_type: approval, is_one_approve: 1, audit_mode: 1, audit_user_list })

  const named = <S extends object>(kind: Kind<any>, where: S) => start.first(kind, where)!.id as number
  const person = (real_name: string) => named(employee, { real_name })
  const projectOf = (project_name?: string) => (project_name ? named(project, { project_name }) : 0)
  const departmentOf = (employee_id: number) => start.get(employee, employee_id).department_id
  const handler = { sponsor_id: named(category, { category_type: 'sponsor' }) }
  const through = { paytype_id: named(account, { paytype_name: '对公账号' }), ...handler }
  const decide = (kind: Kind, id: number, ago: number, auditType: '1' | '2', remark = '') =>
    approveOrReject(bookOn(daysAgo(ago)), kind, id, { auditType, remark })

  for (const [ago, who, category_id, money, remark] of loans.toSorted(([a], [b]) => b - a)) {
    const kind = category_id > 2 ? pettyCash : loan
    bookOn(daysAgo(ago)).save(kind, {
      category_id,
      employee_id: person(who),
      money,
      date: daysAgo(ago),
      remark,
      ...through,
    })
  }

  for (const [ago, who, type, money, detail, end, project_name] of claims) {
    const employee_id = person(who)
    const claim = bookOn(daysAgo(ago)).save(reimbursement, {
      employee_id,
      department_id: departmentOf(employee_id),
      category_id: named(category, { category_type: 'expendituretype', category_name: type }),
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
      pay(bookOn(daysAgo(later)), claim, { ...through, is_petty_cash_offset: end === 'paid' ? 2 : 1 })
  }

  for (const [ago, who, fund_type, money, detail, end] of applications) {
    const employee_id = person(who)
    const apply = bookOn(daysAgo(ago)).save(fundApply, { fund_type, employee_id, money, detail })
    if (end === 'waits') continue
    decide(fundApply, apply.id, ago, end === 'rejected' ? '2' : '1')
    if (end !== 'handed' && end !== 'received') continue
    const record = {
      employee_id,
      money,
      remark: detail,
      date: daysAgo(ago),
      relation_id: apply.id,
      ...through,
    }
    bookOn(daysAgo(ago)).save(pettyCash, { category_id: 3, ...record })
    bookOn(daysAgo(ago)).patch(fundApply, apply.id, { is_received: end === 'received' ? 1 : 0 })
  }

  for (const [name, more] of Object.entries(people)) start.patch(employee, person(name), { ...bank, ...more })

  // Last month's wages are paid but for two; what was earned since is on no payroll sheet yet.
  const month = daysAgo(30).slice(0, 7)
  const paid: Record<string, number> = { 江晚: 3000, 谢舟: 0 }
  const staff = start.all(employee, { where: { status: 1 }, order: 'sort_id' })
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
      employee_id: person(who),
      project_id,
      date: daysAgo(ago),
      amount,
      status,
      data_type_cn: '销售提成',
    })
}

/** Makes the claim an expense. */
function pay(book: Book, claim: Claim, more: ClientInput<(typeof expenditure)['shape']>): void {
  const { id: relation_id, money, detail, category_id, project_id, department_id } = claim
  const date = book.actor.now.slice(0, 10)
  const bill = { money, date, detail, category_id, project_id, department_id, relation_id, relation_type: 2 }
  payClaim(book, book.save(expenditure, { ...bill, ...more }))
}
