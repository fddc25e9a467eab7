import { type Book, round, toReply, approvalStatusText, formatAmount } from '../../core'
import { type Contract, openContractAmount, salesContract } from './contracts'
import { type TradeSide, tradeSides } from './tradeSides'

/** Codes for how far a contract has been delivered, as requests and replies use them. */
export const deliveryStatuses = {
  tentative: 1,
  inApproval: 11,
  notStarted: 2,
  partial: 3,
  done: 4,
}
const statusTexts: Record<number, string> = {
  [deliveryStatuses.tentative]: '意向合同',
  [deliveryStatuses.inApproval]: '审核中',
  [deliveryStatuses.notStarted]: '待交付',
  [deliveryStatuses.partial]: '交付中',
  [deliveryStatuses.done]: '交付完成',
}
const deliveryStatus = ({ audit_status, goods_delivered, goods_balance }: Contract) => {
  if (audit_status !== 3) return audit_status === 1 ? deliveryStatuses.inApproval : deliveryStatuses.tentative
  if (!goods_delivered) return deliveryStatuses.notStarted
  return goods_balance ? deliveryStatuses.partial : deliveryStatuses.done
}
/**
 * Returns the query conditions for contracts with a delivery status. `status` is one of:
 * - 1: tentative
 * - 11: in approval
 * - 2: not started
 * - 3: partly delivered
 * - 4: delivered
 * Any other `status` returns {}, which matches all contracts.
 */
export function deliveryStatusFilter(status: string | undefined): object {
  const filters: Record<number, object> = {
    [deliveryStatuses.tentative]: { audit_status: [0, 2] },
    [deliveryStatuses.inApproval]: { audit_status: 1 },
    [deliveryStatuses.notStarted]: { audit_status: 3, goods_delivered: 0 },
    [deliveryStatuses.partial]: { audit_status: 3, goods_delivered: { not: 0 }, goods_balance: { not: 0 } },
    [deliveryStatuses.done]: { audit_status: 3, goods_delivered: { not: 0 }, goods_balance: 0 },
  }
  return filters[Number(status)] ?? {}
}

const quoteTexts = ['', '已发送报价单', '报价已修改']

/**
 * Converts a contract for lists and detail pages, without its lines. `amount_balance` is the amount for which no payment or
 * debt exists yet.
 */
export function toContractReply(contract: Contract) {
  const {
    product_list: _,
    goods_names: __,
    quoted_price_list: ___,
    answers: ____,
    profit_links: _____,
    goods_balance,
    goods_delivered,
    ...head
  } = contract
  const deliver_status = deliveryStatus(contract)
  return {
    ...toReply(salesContract, head),
    amount_balance: formatAmount(openContractAmount(contract)),
    deliver_quantity: round(-goods_delivered, 6),
    status: contract.audit_status,
    status_cn: approvalStatusText(contract),
    deliver_status,
    deliver_status_cn: statusTexts[deliver_status]!,
    quote_status_cn: quoteTexts[contract.quote_status] ?? '',
  }
}
/** Returns whether the contract with this id belongs to sales or to purchases. Sales if there is no such contract. */
export const getContractSide = (book: Book, id: string | number | undefined): TradeSide =>
  book.unrestricted.find(tradeSides.purchase.contract.kind, id, true) ? tradeSides.purchase : tradeSides.sales
