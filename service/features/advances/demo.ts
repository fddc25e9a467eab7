import { type AddType, findAdvanceOperation } from '../../../src/shared/advanceOperations'
import type { Seeder } from '../../sampleData'
import { setDepartmentApprover } from '../../sampleData/approvers'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { department } from '../../records/masterData/staff'
import { advanceSides } from '../../records/money/advanceSides'

export const dependsOn = ['receivables']

/** An operation on an advance: days ago, counterparty, code of the operation, amount, remark. */
type Row = [days: number, party: string, add_type: AddType, amount: number, detail: string]

const receivedRows: Row[] = [
  [88, '拾光家居', 'pre_receive', 6000, '秋季陈列定金'],
  [70, '云杉咖啡', 'pre_receive', 3000, '杯套年度预付'],
  [61, '南山小学', 'receive_deposit', 2000, '展架租用押金'],
  [54, '拾光家居', 'refund_pre_receive_consume', 2400, '抵扣首批陈列'],
  [47, '恒信纸业', 'borrow', 20000, '旺季备货周转'],
  [33, '云杉咖啡', 'refund_pre_receive_consume', 1260, '三月用量结算'],
  [26, '南山小学', 'return_deposit', 1200, '归还部分展架'],
  [19, '恒信纸业', 'pay_loan', 8000, '归还第一期'],
  [8, '海棠花艺', 'pre_receive', 1500, '母亲节包装定金'],
  [4, '拾光家居', 'refund_pre_receive', 600, '取消一组展台'],
]
const paidRows: Row[] = [
  [79, '星河印刷', 'pre_pay', 5000, '年度印刷预付'],
  [66, '稳固货架', 'pay_deposit', 3000, '仓库货架押金'],
  [49, '嘉禾包装', 'pre_pay', 2600, '纸箱开模预付'],
  [40, '星河印刷', 'refund_pre_pay_consume', 1850, '春季画册'],
  [31, '晨光文具店', 'lend', 4000, '临时周转'],
  [22, '嘉禾包装', 'refund_pre_pay', 600, '退回多付部分'],
  [15, '晨光文具店', 'receive_loan', 1500, '先还一部分'],
  [5, '稳固货架', 'retrieve_deposit_consume', 400, '层板损坏赔付'],
]

/**
 * Adds demo data: advances, deposits and loans, with refunds. Requires the demo data of the features that the constant
 * `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn }) => {
  const start = bookOn(daysAgo(150))
  const bank = start.first(account, { paytype_name: '对公账号' })!.id
  const shop = start.first(project)!.id
  const sponsor_id = start.first(category, { category_type: 'sponsor' })!.id
  const marketing = start.first(department, { department_name: '市场部' })!

  for (const [name, rows] of [
    ['prereceivable', receivedRows],
    ['prepayable', paidRows],
  ] as const) {
    const side = advanceSides[name]
    const [category_type, category_name] =
      name === 'prereceivable' ? ['incometype', '销售收入'] : ['expendituretype', '办公费']
    const categoryId = start.first(category, { category_type, category_name })!.id
    const saveOperation = ([days, party, add_type, amount, detail]: Row, extraFields = {}) => {
      const { group, type } = findAdvanceOperation(add_type, name)!
      const book = bookOn(daysAgo(days))
      const commonFields = {
        date: daysAgo(days),
        payee_id: start.first(counterparty, { customer_name: party })!.id,
        detail,
        sponsor_id,
        ...extraFields,
      }
      if (group === 'consume')
        return book.save(side.billSide.kind, {
          ...commonFields,
          money: amount,
          paytype_id: side.pseudoAccountId,
          advance_type: type,
          category_id: categoryId,
          paytype_name: name === 'prereceivable' ? '预收账户' : '预付账户',
        })
      return book.save(side.kind, {
        ...commonFields,
        add_type,
        advance_type: type,
        amount: group === 'refund' ? -amount : amount,
        paytype_id: bank,
      })
    }
    for (const row of rows) saveOperation(row, row[0] % 4 ? {} : { project_id: shop })

    setDepartmentApprover(start, administrator.user, marketing, [side.kind.approvalCode])
    const needsApproval = { department_id: marketing.id }
    if (name === 'prereceivable')
      saveOperation([2, '松果摄影', 'pre_receive', 800, '影棚背景定金'], needsApproval)
    else saveOperation([1, '星河印刷', 'pre_pay', 1200, '海报加印预付'], needsApproval)
  }
}
