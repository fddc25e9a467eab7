import { orderStatuses, documentTypes } from '../../../src/shared/documents'
import { auditStatuses } from '../../../src/shared/approvals'
import { profitLinkTypes } from '../../../src/shared/profit'
import type { Kind, StoredRecord } from '../../core'
import type { Seeder } from '../../sampleData'
import { category } from '../../records/masterData/categories'
import { employee } from '../../records/masterData/staff'
import { purchase, sales } from '../../records/deals/documents'
import type { ProfitLinkType } from '../../records/deals/profitLinks'
import { expenditure, income } from '../../records/money/bills'
import { payable, receivable } from '../../records/money/debts'
import { StockService } from './profit'

export const dependsOn = ['trade', 'bills', 'receivables', 'staff']

/**
 * Adds demo data: commissions of a closed sale, and records linked to this sale. Requires the demo data of the features that
 * the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ daysAgo, bookOn, callAction }) => {
  const book = bookOn(daysAgo(9))
  const sale = book.first(sales, {
    order_status: orderStatuses.closed,
    op_type: documentTypes.order,
    payee_name: '悦读书屋',
  })!
  const employeeId = (real_name: string) => book.first(employee, { real_name })!.id
  const [seller, fitter] = [employeeId('江晚'), employeeId('陆远')]

  callAction(9, StockService.SaveSalesCommission, {
    salesId: sale.id,
    product_data: sale.product_list.map(({ id, amount }, place) => ({
      id,
      sales_commission_rate: 3,
      sales_commission_amount: Math.round(amount * 3) / 100,
      sales_employee_id: seller,
      ...(!place && {
        technical_installation_fee: 40,
        technical_installation_fee_rate: Math.round(4000 / amount),
        technical_erector_id: fitter,
      }),
    })),
  })
  const { id: category_id, category_name } = book.first(category, { category_type: 'commissiontype' })!
  const item = {
    employee_id: seller,
    category_id,
    category_name,
    date: daysAgo(9),
    amount: 30,
    remark: '老客户介绍',
  }
  callAction(9, StockService.SaveSalesOtherCommission, { salesId: sale.id, commission_data: [item] })

  const linked: [ProfitLinkType, Kind][] = [
    [profitLinkTypes.expense, expenditure],
    [profitLinkTypes.income, income],
    [profitLinkTypes.payable, payable],
    [profitLinkTypes.receivable, receivable],
    [profitLinkTypes.purchase, purchase],
  ]
  for (const [relation_type, kind] of linked) {
    const amountOf = (record: any): number => record.money ?? record.total_amount ?? record.amount
    const candidates = (
      book.all(kind, { where: { owner_id: 0, audit_status: auditStatuses.approved } }) as StoredRecord<any>[]
    )
      .filter(
        (record) => amountOf(record) > 0 && !record.contract_id && record.op_type !== documentTypes.return,
      )
      .toSorted((a, b) => amountOf(a) - amountOf(b))
    const [smallest] = candidates
    if (smallest)
      callAction(9, StockService.SaveSalesRelation, {
        salesId: sale.id,
        relation_type,
        relation_data: [{ relation_id: smallest.id }],
      })
  }
}
