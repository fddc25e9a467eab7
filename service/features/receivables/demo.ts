import { billRelationTypes } from '../../../src/shared/bills'
import type { Seeder } from '../../sampleData'
import { setDepartmentApprover } from '../../sampleData/approvers'
import { account } from '../../records/masterData/accounts'
import { expenditure, income } from '../../records/money/bills'
import { category } from '../../records/masterData/categories'
import { calculateDueDate } from '../../records/masterData/dueDate'
import { counterparty, subUnit } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { department } from '../../records/masterData/staff'
import { type Debt, debtSides } from '../../records/money/debts'

/** A debt: days ago, counterparty, amount, category, remark, and the amount paid since. */
type Row = [days: number, party: string, amount: number, category: string, remark: string, paid?: number]

const receivableRows: Row[] = [
  [96, '拾光家居', 4280, '货款', '春季陈列道具', 4280],
  [74, '晨光文具店', 6350, '货款', '开学季备货'],
  [58, '南山小学', 12800, '服务费', '校庆会场布置', 8000],
  [45, '云杉咖啡', 2160, '货款', '杯套和纸袋'],
  [41, '海棠花艺', 980, '货款', '包装纸'],
  [35, '晨光文具店', 860, '服务费', '橱窗陈列'],
  [30, '向日葵幼儿园', 5600, '服务费', '活动室墙面布置', 2000],
  [24, '悦读书屋', 3420, '货款', '书展展架'],
  [18, '云杉咖啡', 3880, '货款', '新店开业物料'],
  [12, '晨光文具店', 2750, '货款', '补货'],
  [10, '晨光文具店', -350, '其他应收', '退回受潮纸张'],
  [6, '蓝湾健身', 1980, '服务费', '门头灯箱安装'],
  [1, '南山小学', 4200, '服务费', '毕业典礼布置定金'],
]
const payableRows: Row[] = [
  [82, '恒信纸业', 9600, '货款', '特种纸一批', 9600],
  [63, '星河印刷', 4350, '货款', '宣传册印刷', 2000],
  [52, '稳固货架', 5200, '货款', '仓库货架'],
  [37, '恒信纸业', 11200, '货款', '季度用纸'],
  [29, '嘉禾包装', 3680, '货款', '纸箱和填充物', 1680],
  [20, '通达物流', 1460, '费用', '三月份专线'],
  [17, '悦读书屋', 520, '费用', '书展摊位费'],
  [14, '彩虹颜料', 2240, '货款', '丙烯颜料'],
  [9, '恒信纸业', -600, '其他应付', '来货短少,供应商补偿'],
  [3, '安达快递', 730, '费用', '月结快递费'],
]

/** Adds demo data: receivables and payables in every state, such as open, overdue and partly paid. */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn }) => {
  const start = bookOn(daysAgo(150))
  const findCategoryId = (type: string, name: string) =>
    start.first(category, { category_type: type, category_name: name })?.id ??
    start.first(category, { category_type: type })!.id
  const bank = start.first(account, { paytype_name: '对公账号' })!.id
  const shop = start.first(project)!.id
  const sponsor_id = start.first(category, { category_type: 'sponsor' })!.id
  const branch = start.first(subUnit, { project_name: '城东店' })!
  const marketing = start.first(department, { department_name: '市场部' })!

  for (const [name, rows] of [
    ['receivable', receivableRows],
    ['payable', payableRows],
  ] as const) {
    const { kind, billKind } = debtSides[name]
    const billDefinition = billKind === 'income' ? income : expenditure
    const paymentCategoryId = findCategoryId(
      billKind === 'income' ? 'incometype' : 'expendituretype',
      billKind === 'income' ? '收回应收款' : '偿还应付款',
    )
    const saveDemoDebt = ([days, party, amount, category_name, remark]: Row, extraFields = {}): Debt => {
      const counterpartyRecord = start.first(counterparty, { customer_name: party })!
      const account_period = calculateDueDate(daysAgo(days), {
        rule: counterpartyRecord[`${name}_account_period_rule`],
        days: counterpartyRecord[`${name}_account_period_rule1`] || 30,
        dayOfMonth: counterpartyRecord[`${name}_account_period_rule2`],
        minDays: counterpartyRecord[`${name}_account_period_min`],
        postponeWeekends: counterpartyRecord[`${name}_postpone_non_working_days`],
      })
      return bookOn(daysAgo(days)).save(kind, {
        amount,
        date: daysAgo(days),
        account_period,
        payee_id: counterpartyRecord.id,
        category_id: findCategoryId(`${name}type`, category_name),
        remark,
        ...(branch.payee_id === counterpartyRecord.id && { payee_project_id: branch.id }),
        ...extraFields,
      })
    }

    for (const row of rows) {
      const [days, , , , remark, paid] = row
      const { id, payee_id } = saveDemoDebt(row, days % 4 ? {} : { project_id: shop })
      const paidDaysAgo = Math.max(days - 16, 0)
      if (paid)
        bookOn(daysAgo(paidDaysAgo)).save(billDefinition, {
          money: paid,
          date: daysAgo(paidDaysAgo),
          category_id: paymentCategoryId,
          paytype_id: bank,
          sponsor_id,
          payee_id,
          detail: remark,
          relation_id: id,
          relation_type: billRelationTypes.debt,
        })
    }

    setDepartmentApprover(start, administrator.user, marketing, [kind.approvalCode])
    const needsApproval = { department_id: marketing.id }
    if (name === 'receivable') saveDemoDebt([2, '松果摄影', 1500, '服务费', '影棚背景制作'], needsApproval)
    else saveDemoDebt([1, '星河印刷', 860, '货款', '活动海报加印'], needsApproval)
  }
}
