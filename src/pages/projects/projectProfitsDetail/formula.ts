import type { ReplyOf } from '@/common/replies'
import type { ProjectServiceUrl } from '@/shared/services'
import { type ProjectFigureBasis, projectFigureBases } from '@/shared/profit'

type Cell = [label: string, field: keyof ReplyOf<typeof ProjectServiceUrl, 'GetProjectInfo'>]

/**
 * Returns the formula by which the profit of a project is calculated, for display.
 * - `basis`: whether amounts count on the day of the deal or of the payment.
 * - `includesStock`: whether stock movements without an order count, too.
 *
 * The result contains:
 * - `formula`: the formula as a text.
 * - `groups`: the amounts in the formula, under the headings "正值" (added) and "负值" (subtracted). Each amount is a pair: its
 *   label, and the field of the project that contains it.
 */
export function profitFormula(
  basis: ProjectFigureBasis,
  includesStock: boolean,
): { formula: string; groups: Record<string, Cell[]> } {
  const isByDeal = basis === projectFigureBases.deal
  const stockTerms = (...cell: Cell): Cell[] => (includesStock ? [cell] : [])
  const badDebtTerms = (...cell: Cell): Cell[] => (isByDeal ? [cell] : [])
  return {
    formula: isByDeal
      ? `总利润 = (流入= 收入 ${includesStock ? '+ 其它入库' : ''}) + (应收款-应收款坏账) - (流出 = 支出 ${includesStock ? '+ 其它出库' : ''} + 手续费) - (应付款-应付款坏账)${staffTerms}`
      : `总利润 = (流入 = 收入${includesStock ? ' + 其它入库' : ''}) + 应收款 - (流出 = 支出${includesStock ? ' + 其它出库' : ''} + 手续费) - 应付款${staffTerms}`,
    groups: {
      正值: [
        ['收入', 'total_income'],
        ['应收款', 'total_receivable'],
        ...badDebtTerms('应付款坏账', 'payable_bad_amount'),
        ...stockTerms('其它入库', 'total_inbound'),
      ],
      负值: [
        ['支出', 'total_expense'],
        ['应付款', 'total_payable'],
        ...badDebtTerms('应收款坏账', 'receivable_bad_amount'),
        ...(isByDeal ? [] : commissionTerm),
        ['手续费', 'total_charge_amount'],
        ['待发放工资', 'total_payroll'],
        ['计件工资', 'total_payroll_peicework'],
        ['计时工资', 'total_payroll_timework'],
        ['待报销', 'total_reimbursement'],
        ...(isByDeal ? commissionTerm : []),
        ...stockTerms('其它出库', 'total_outbound'),
      ],
    },
  }
}

const commissionTerm: Cell[] = [['待发放提成', 'total_commission']]
/** What the company still has to pay to its employees. */
const staffTerms = ' - 待发放工资 - 计件工资 - 计时工资 - 待报销 - 待发放提成'
