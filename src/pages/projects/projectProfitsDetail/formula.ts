import type { ReplyOf } from '@/common/replies'
import type { ProjectServiceUrl } from '@/shared/services'

type Cell = [label: string, field: keyof ReplyOf<typeof ProjectServiceUrl, 'GetProjectInfo'>]

/** The profit formula in words, and its terms: those that add to the profit and those that lower it. */
export function termsOf(
  showType: 1 | 2,
  inOut: boolean,
): { formula: string; groups: Record<string, Cell[]> } {
  const deal = showType === 1
  const goods = (...cell: Cell): Cell[] => (inOut ? [cell] : [])
  const bad = (...cell: Cell): Cell[] => (deal ? [cell] : [])
  return {
    formula: deal
      ? `总利润 = (流入= 收入 ${inOut ? '+ 其它入库' : ''}) + (应收款-应收款坏账) - (流出 = 支出 ${inOut ? '+ 其它出库' : ''} + 手续费) - (应付款-应付款坏账)${rest}`
      : `总利润 = (流入 = 收入${inOut ? ' + 其它入库' : ''}) + 应收款 - (流出 = 支出${inOut ? ' + 其它出库' : ''} + 手续费) - 应付款${rest}`,
    groups: {
      正值: [
        ['收入', 'total_income'],
        ['应收款', 'total_receivable'],
        ...bad('应付款坏账', 'payable_bad_amount'),
        ...goods('其它入库', 'total_inbound'),
      ],
      负值: [
        ['支出', 'total_expense'],
        ['应付款', 'total_payable'],
        ...bad('应收款坏账', 'receivable_bad_amount'),
        ...(deal ? [] : commission),
        ['手续费', 'total_charge_amount'],
        ['待发放工资', 'total_payroll'],
        ['计件工资', 'total_payroll_peicework'],
        ['计时工资', 'total_payroll_timework'],
        ['待报销', 'total_reimbursement'],
        ...(deal ? commission : []),
        ...goods('其它出库', 'total_outbound'),
      ],
    },
  }
}

const commission: Cell[] = [['待发放提成', 'total_commission']]
const rest = ' - 待发放工资 - 计件工资 - 计时工资 - 待报销 - 待发放提成'
