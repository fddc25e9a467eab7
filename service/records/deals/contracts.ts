import { calculateDocumentTotals, calculateLineTotals } from '../../../src/shared/documentTotals'
import { isApproved, hasApprovedVersion, approvalCodes } from '../../../src/shared/approvals'
import { contractTypes, contractAmountTypes } from '../../../src/shared/documents'
import { shareTypes } from '../../../src/shared/shares'
import {
  type Book,
  type StoredRecord,
  int,
  fromLedger,
  defineKind,
  kinds,
  rowsWithIds,
  money,
  serverOnly,
  refuse,
  text,
  formatAmount,
} from '../../core'
import { resolveLineUnits } from '../goods/goodsLines'
import { deriveInvoicedAmount, invoiceFields, invoiceEffects } from '../money/invoicing'
import { calculateLineCommissions } from './commissions'
import { contractEffects, contractFlows } from './contractLedgers'
import { dealFields, summarizeLines, dealLineFields } from './documents'
import { soldCost } from './lineCosts'
import { profitLinkEffects } from './profitLinks'
import { purchaseListEffects } from './purchaseBills'

// Contracts with customers and suppliers. Orders deliver them, and bills and debts are booked for them.

const shape = {
  contract_no: serverOnly(text),
  ...dealFields,
  contract_amount_type: { ...int, default: contractAmountTypes.calculated },
  ...invoiceFields,
  product_list: rowsWithIds({
    ...dealLineFields,
    /** Values from which the line's commissions were calculated. They are calculated again only if one of these changes. */
    reckoned: serverOnly(text),
  }),
  /** Amount that isn't booked yet. 0 until the contract is approved. */
  amount_balance: fromLedger('contract.money', 'amount'),
  /** Quantity that isn't delivered yet, and the delivered quantity as a negative number. */
  goods_balance: fromLedger('contract.goods', 'quantity'),
  goods_delivered: fromLedger('contract.goods', 'quantity', { flow: contractFlows.delivered }),
}
export type Contract = StoredRecord<typeof shape>
export type ContractLine = Contract['product_list'][number]

/**
 * Returns the amount of a contract for which no payment or debt exists yet, in yuan. Until the contract is approved, this is
 * its total.
 */
export const openContractAmount = (contract: Contract) =>
  hasApprovedVersion(contract) ? contract.amount_balance : contract.total_amount

const toPricedLine = ({ sale_price: price, tax_rate: rate, quantity }: ContractLine) => ({
  price,
  rate,
  quantity,
})

/**
 * Returns whether goods of a contract were delivered, or money was booked for it. If so, the contract's approval can't be
 * revoked. Reopened orders and rejected bills don't count.
 */
export const hasDeliveriesOrBills = (book: Book, { id }: Pick<Contract, 'id'>) =>
  book.withHiddenRecords.query(
    `select 1 from effects where book = @book and ledger in ('contract.goods', 'contract.money') and item = @id
       and record <> @id limit 1`,
    { id },
  ).length > 0

function defineContractKind(side: 'sales' | 'purchase', title: string, approvalCode: number) {
  const isSale = side === 'sales'
  const name = `${side}Contract`
  const invoiceSide = isSale ? 'income' : 'expenditure'

  /** Sets the cost and the commissions of a line of a sales contract. Purchases don't have them. */
  function addCostAndCommissions(
    book: Book,
    contract: Contract,
    line: ContractLine,
    { hasNewGoods }: { hasNewGoods: boolean },
  ): ContractLine {
    if (!isSale) return line
    const { product_id, unit, quantity, amount } = line
    const cost_said = hasNewGoods ? 0 : line.cost_said
    const cost = cost_said ? line.cost : soldCost(book, contract, hasNewGoods ? { ...line, cost: 0 } : line)
    const { employee_id: sales_employee_id, employee_name: sales_employee_name } = contract
    const goods = [product_id, unit, quantity, amount].join(' ')
    const commissionBasis = `${goods} ${sales_employee_id}`
    const hasSameGoods = line.reckoned.startsWith(`${goods} `)
    if (hasSameGoods) {
      // The amounts stay. A new salesperson of the contract replaces the former one, but not an employee who was entered for the
      // line.
      const isFormerSeller = line.reckoned === `${goods} ${line.sales_employee_id}`
      const seller = isFormerSeller && { sales_employee_id, sales_employee_name }
      return { ...line, cost, cost_said, ...seller, reckoned: commissionBasis }
    }
    const commissions = calculateLineCommissions(book, line, contract, line.technical_erector_id)
    return { ...line, cost, cost_said, ...commissions, reckoned: commissionBasis }
  }

  return defineKind(name, shape, {
    title,
    linkDetails: (contract) => ({
      contract_type: isSale ? contractTypes.sales : contractTypes.purchase,
      amount_balance: formatAmount(openContractAmount(contract)),
    }),
    dataset: 'contract',
    module: isSale ? 'contract_list1' : 'contract_list2',
    // Contracts count in no month: only what is delivered, paid and earned for them does.
    hasPeriodLocks: false,
    shareType: shareTypes.contract,
    approvalCode,
    hasCorrections: true,
    required: {
      payee_id: '请选择来往单位',
      date: '请选择时间',
      product_list: '请添加产品',
    },
    searchFields: ['contract_no', 'payee_name', 'remark', 'remark_print', 'goods_names'],
    amount: 'total_amount',
    number: 'contract_no',
    category_id: 'channel_source_id',
    pieces: 'quantity',
    // An approved contract can be changed as far as deliveries and booked money allow, if the company wants it.
    lockReason(contract, book) {
      const approval = isApproved(contract) ? book.approval(kinds.get(name)!, contract.id) : undefined
      // A contract from before there were approvers can still be changed after the first correction was rejected.
      const wasApprovedByUsers = approval?.steps.some((step) => step.operate_command === '审核通过')
      if (wasApprovedByUsers && book.settings.contract_audited_edit !== 1)
        return '该合同已审核,不能修改或删除'
    },
    deriveFields(contract, book) {
      const { discount_amount: discount, contract_amount_type } = contract
      if (discount < 0) refuse('折扣金额不能小于0')
      const product_list = resolveLineUnits(book, contract.product_list).map((line, index) => {
        if (line.sale_price < 0 || line.tax_rate < 0) refuse(`[${line.product_name}]的价格和税率不能小于0`)
        if (line.quantity < 0) refuse(`[${line.product_name}]的数量不能小于0`)
        const lineWithTotals = { ...line, ...calculateLineTotals('sales', toPricedLine(line)) }
        // While its product and unit stay the same, a stored line is still the same object.
        const hasNewGoods = line !== contract.product_list[index]
        return addCostAndCommissions(book, contract, lineWithTotals, { hasNewGoods })
      })
      const sums = calculateDocumentTotals(product_list.map(toPricedLine), { discount })
      const isEntered = contract_amount_type === contractAmountTypes.entered
      if (isEntered && !(contract.total_amount > 0)) refuse('请输入合同金额')
      return {
        ...deriveInvoicedAmount(invoiceSide)(contract, book),
        product_list,
        ...summarizeLines(product_list),
        tax_amount: sums.tax,
        discount_amount: sums.discount,
        total_amount: money.parse(isEntered ? contract.total_amount : sums.total, '合同金额'),
      }
    },
    ...(isSale && { migrateFields: migrateEnteredCosts }),
    immediateEffects: ({ product_list }) => (isSale ? [] : purchaseListEffects(product_list)),
    effects: (contract) => [
      ...contractEffects(contract),
      ...profitLinkEffects(contract),
      ...invoiceEffects(invoiceSide, contract, contract.total_amount),
    ],
  })
}

/** Sets `cost_said` in the lines of older sales contracts, which don't contain it. They keep all of their costs. */
function migrateEnteredCosts(contract: Contract, _: Book, stored: object) {
  const storedLines = (stored as { product_list: Partial<ContractLine>[] }).product_list
  const product_list = contract.product_list.map((line, index) => {
    return { ...line, cost_said: storedLines[index]!.cost_said ?? (line.cost ? 1 : 0) }
  })
  return { product_list }
}

export const salesContract = defineContractKind('sales', '销售合同', approvalCodes.salesContract)
export const purchaseContract = defineContractKind('purchase', '采购合同', approvalCodes.purchaseContract)
