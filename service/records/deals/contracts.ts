import { calculateDocumentTotals, calculateLineTotals } from '../../../src/shared/documentTotals'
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
  round,
  text,
  formatAmount,
} from '../../core'
import { measured } from '../goods/goodsLines'
import { product } from '../goods/products'
import { coveredOf, invoiced, toInvoice } from '../money/invoicing'
import { commissionOf } from './commission'
import { agreed, contractFlows } from './contractLedgers'
import { costOf } from './costs'
import { deal, summed, tradeLine } from './documents'
import { linking } from './profitLinks'

// Contracts with customers and with suppliers: what was agreed, until orders have delivered it and money was booked for it.

/** How a contract's amount is known: it follows from its lines, or somebody types it. */
export const amountTypes = { byLines: 1, typed: 2 }

const shape = {
  contract_no: serverOnly(text),
  ...deal,
  contract_amount_type: { ...int, default: amountTypes.byLines },
  ...invoiced,
  product_list: rowsWithIds({
    ...tradeLine,
    /** What its commissions were reckoned for: they stay until that changes. */
    reckoned: serverOnly(text),
  }),
  /** What is open of its money; 0 until it stands. */
  amount_balance: fromLedger('contract.money', 'amount'),
  /** What is left to deliver, and what was delivered, below 0. */
  goods_balance: fromLedger('contract.goods', 'quantity'),
  goods_delivered: fromLedger('contract.goods', 'quantity', contractFlows.delivered),
}
export type Contract = StoredRecord<typeof shape>
export type ContractLine = Contract['product_list'][number]

/** What is open of its money. Before it stands that is all of it. */
export const openOf = ({ audit_status, total_amount, amount_balance }: Contract) =>
  audit_status === 3 ? amount_balance : total_amount

const priced = ({ sale_price: price, tax_rate: rate, quantity }: ContractLine) => ({ price, rate, quantity })

/** Whether something has followed from a contract: it can't be taken back any more. */
export const isBegun = (book: Book, { id }: Pick<Contract, 'id'>) =>
  book.unrestricted.query(
    'select 1 from records where contract_id = @id and contract_id > 0 and +book = @book and +deleted = 0 limit 1',
    { id },
  ).length > 0

function declare(side: 'sales' | 'purchase', title: string, approval: number) {
  const sells = side === 'sales'
  const name = `${side}Contract`
  const invoicedAs = sells ? 'income' : 'expenditure'

  /** What a line costs the company, and brings to its staff. What was bought costs its own price. */
  function reckon(book: Book, contract: Contract, line: ContractLine, isNew: boolean): ContractLine {
    if (!sells) return line
    const { product_id, unit, quantity, ratio, amount } = line
    const reckoned = [product_id, unit, quantity, amount, contract.employee_id].join(' ')
    const cost = isNew
      ? round(costOf(book, product_id, book.settings.sales_order_cost_type || 1) * ratio, 8)
      : line.cost
    if (line.reckoned === reckoned) return { ...line, cost }
    const brings = commissionOf(book.unrestricted.get(product, product_id, true), line, contract)
    return { ...line, cost, ...brings, reckoned }
  }

  return defineKind(name, shape, {
    title,
    linkDetails: (contract) => ({
      contract_type: sells ? 1 : 2,
      amount_balance: formatAmount(openOf(contract)),
    }),
    dataset: 'contract',
    module: sells ? 'contract_list1' : 'contract_list2',
    shareType: 3,
    approvalCode: approval,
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
    lockReason(contract, book) {
      // Where nobody has to pass it again, it is changed as far as what has followed from it allows.
      if (contract.audit_status !== 3 || !book.approval(kinds.get(name)!, contract.id)) return
      if (book.settings.contract_audited_edit !== 1) return '该合同已审核,不能修改或删除'
      if (isBegun(book, contract)) return '该合同已交付或已处理财务,不能修改或删除'
    },
    deriveFields(contract, book) {
      const { discount_amount: discount, contract_amount_type } = contract
      if (discount < 0) refuse('折扣金额不能小于0')
      const product_list = measured(book, contract.product_list).map((line, place) => {
        if (line.sale_price < 0 || line.tax_rate < 0) refuse(`[${line.product_name}]的价格和税率不能小于0`)
        if (line.quantity < 0) refuse(`[${line.product_name}]的数量不能小于0`)
        const whole = { ...line, ...calculateLineTotals('sales', priced(line)) }
        // Measuring leaves a line as it is that names the same as before.
        return reckon(book, contract, whole, line !== contract.product_list[place])
      })
      const sums = calculateDocumentTotals(product_list.map(priced), { discount })
      const typed = contract_amount_type === amountTypes.typed
      if (typed && !(contract.total_amount > 0)) refuse('请输入合同金额')
      return {
        ...coveredOf(invoicedAs)(contract, book),
        product_list,
        ...summed(product_list),
        tax_amount: sums.tax,
        discount_amount: sums.discount,
        total_amount: money.parse(typed ? contract.total_amount : sums.total, '合同金额'),
      }
    },
    immediateEffects: ({ product_list }) =>
      product_list
        .filter(({ bill_id }) => bill_id && !sells)
        .map(({ bill_id }) => ({ ledger: 'bought', item: bill_id, quantity: 1 })),
    effects: (contract) => [
      ...agreed(contract),
      ...linking(contract),
      ...toInvoice(invoicedAs, contract, contract.total_amount),
    ],
  })
}

export const salesContract = declare('sales', '销售合同', 3001)
export const purchaseContract = declare('purchase', '采购合同', 3002)
