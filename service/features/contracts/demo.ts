import { contractAmountTypes, contractSaveStatuses, documentTypes } from '../../../src/shared/documents'
import type { Seeder } from '../../sampleData'
import { setDepartmentApprover } from '../../sampleData/approvers'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { department, employee } from '../../records/masterData/staff'
import type { Contract } from '../../records/deals/contracts'
import { type TradeSide, tradeSides } from '../../records/deals/tradeSides'
import { product, warehouse } from '../../records/goods/products'
import { advanceSides } from '../../records/money/advanceSides'
import { saveAdvance } from '../advances/advances'
import { StockService } from '../trade/documents'
import { ContractInvoiceService } from './contracts'

export const dependsOn = ['trade', 'advances', 'staff']

type Line = [name: string, quantity: number, price?: number, unit?: string]

/**
 * Adds demo data: sales and purchase contracts in all states, with partial deliveries and payments. Requires the demo data
 * of the features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, daysAgo, bookOn, callAction }) => {
  const start = bookOn(daysAgo(120))
  const [seller, buyer] = ['江晚', '韩冬'].map((real_name) => start.first(employee, { real_name })!.id)
  const [main] = start.all(warehouse, { order: 'sort_id' })
  const paytype_id = (start.first(account, { paytype_name: '对公账号' }) ?? start.first(account))!.id
  const sponsor_id = start.first(category, { category_type: 'sponsor' })!.id
  const { sales, purchase } = tradeSides

  const saveSampleContract = (
    side: TradeSide,
    ago: number,
    party: string,
    lines: Line[],
    more: object = {},
  ): Contract => {
    const product_data = lines.map(([product_name, quantity, price, unit]) => {
      const found = start.first(product, { product_name })!
      const sale_price = price ?? found[side.priceField]
      return {
        product_id: found.id,
        unit: unit ?? found.unit,
        quantity,
        sale_price,
        tax_rate: Number(found[side.taxRateField]) || 0,
      }
    })
    const { id } = callAction(ago, ContractInvoiceService.SaveContract, {
      contract_type: side.contract.contract_type,
      status: contractSaveStatuses.submitted,
      date: daysAgo(ago),
      payee_id: start.first(counterparty, { customer_name: party })!.id,
      employee_id: side === sales ? seller : buyer,
      is_need_invoice: 1,
      product_data,
      ...more,
    })
    return bookOn(daysAgo(ago)).get(side.contract.kind, id)
  }
  const pay = (ago: number, { id: contractId }: Contract, fields: object) =>
    callAction(ago, ContractInvoiceService.ContractPayment, {
      contractId,
      paytype_id,
      sponsor_id,
      date: daysAgo(ago),
      ...fields,
    })
  /**
   * Delivers a contract on the day `ago` days before today. `quantities` has one quantity per line; a missing one means
   * everything.
   */
  function deliver(side: TradeSide, ago: number, contract: Contract, quantities: number[]) {
    const product_data = contract.product_list.map((line, place) => ({
      contract_product_id: line.id,
      product_id: line.product_id,
      unit: line.unit,
      [side.priceField]: line.sale_price,
      tax_rate: line.tax_rate,
      quantity: quantities[place] ?? line.quantity,
    }))
    const { payee_id, employee_id, id: contract_id } = contract
    const fields = {
      op_type: documentTypes.order,
      contract_id,
      payee_id,
      employee_id,
      warehouse_id: main!.id,
      date: daysAgo(ago),
    }
    const save = StockService[side === sales ? 'SaveSales' : 'SavePurchase']
    callAction(ago, save, { ...fields, product_data })
  }

  const school = saveSampleContract(sales, 48, '向日葵幼儿园', [
    ['超轻黏土', 40],
    ['水彩颜料', 20],
    ['开学美术礼盒', 4],
  ])
  saveAdvance({ book: bookOn(daysAgo(47)) } as never, advanceSides.prereceivable, {
    add_type: 'pre_receive',
    payee_id: school.payee_id,
    paytype_id,
    amount: 500,
    date: daysAgo(47),
    detail: '合同定金',
  })
  deliver(sales, 40, school, [20, 8, 0])
  pay(40, school, { pay_amount: 800, offset_amount: 500, unpay_amount: 300, account_period: daysAgo(10) })
  deliver(sales, 12, school, [10, 6, 2])

  // Its price was reduced after the quotation.
  const cafe = saveSampleContract(
    sales,
    9,
    '云杉咖啡',
    [
      ['礼品袋', 400, 3.2],
      ['彩色卡纸', 60],
    ],
    { status: contractSaveStatuses.draft, remark: '秋季包装,等客户确认' },
  )
  callAction(8, ContractInvoiceService.SendContractQuote, { contractId: cafe.id })
  const cheaper = cafe.product_list.map((line, place) => ({
    ...line,
    sale_price: place ? line.sale_price : 2.9,
  }))
  callAction(6, ContractInvoiceService.SaveContract, {
    contractId: cafe.id,
    status: contractSaveStatuses.draft,
    product_data: cheaper,
  })

  saveSampleContract(sales, 20, '蓝湾健身', [['活动现场布置', 3]], {
    contract_amount_type: contractAmountTypes.entered,
    total_amount: 6800,
    remark: '三场开业活动,总价包干',
  })

  const paper = saveSampleContract(purchase, 60, '恒信纸业', [
    ['A4复印纸', 60, 74, '箱'],
    ['水彩纸', 100, 25],
  ])
  deliver(purchase, 55, paper, [])
  pay(55, paper, { pay_amount: 3000, unpay_amount: 2000, account_period: daysAgo(25) })
  const paints = saveSampleContract(purchase, 14, '彩虹颜料', [
    ['丙烯颜料', 120, 8.5],
    ['水彩颜料', 50, 39],
  ])
  deliver(purchase, 7, paints, [60, 0])

  const marketing = start.first(department, { department_name: '市场部' })!
  setDepartmentApprover(start, administrator.user, marketing, [sales.contract.kind.approvalCode])
  saveSampleContract(sales, 0, '北岸设计工作室', [['素描纸', 30]], { department_id: marketing.id })
}
