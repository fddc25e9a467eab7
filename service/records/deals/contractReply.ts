import { auditStatuses, hasApprovedVersion, isPending } from '../../../src/shared/approvals'
import { deliveryStatuses } from '../../../src/shared/documents'
import { type Book, omit, round, toReply, approvalStatusReply, formatAmount } from '../../core'
import { type Contract, openContractAmount, salesContract } from './contracts'
import { type TradeSide, tradeSides } from './tradeSides'

const statusTexts: Record<number, string> = {
  [deliveryStatuses.tentative]: '意向合同',
  [deliveryStatuses.inApproval]: '审核中',
  [deliveryStatuses.notStarted]: '待交付',
  [deliveryStatuses.partial]: '交付中',
  [deliveryStatuses.done]: '交付完成',
}
const deliveryStatus = (contract: Contract) => {
  const { goods_delivered, goods_balance } = contract
  if (!hasApprovedVersion(contract))
    return isPending(contract) ? deliveryStatuses.inApproval : deliveryStatuses.tentative
  if (!goods_delivered) return deliveryStatuses.notStarted
  return goods_balance ? deliveryStatuses.partial : deliveryStatuses.done
}
/**
 * Returns the query conditions for contracts with a delivery status, a code from `deliveryStatuses` as text. Any other
 * `status` returns {}, which matches all contracts.
 */
export function deliveryStatusFilter(status: string | undefined): object {
  const filters: Record<number, object> = {
    [deliveryStatuses.tentative]: { audit_status: [auditStatuses.draft, auditStatuses.rejected] },
    [deliveryStatuses.inApproval]: { audit_status: auditStatuses.pending },
    [deliveryStatuses.notStarted]: { audit_status: auditStatuses.approved, goods_delivered: 0 },
    [deliveryStatuses.partial]: {
      audit_status: auditStatuses.approved,
      goods_delivered: { not: 0 },
      goods_balance: { not: 0 },
    },
    [deliveryStatuses.done]: {
      audit_status: auditStatuses.approved,
      goods_delivered: { not: 0 },
      goods_balance: 0,
    },
  }
  return filters[Number(status)] ?? {}
}

const quoteTexts = ['', '已发送报价单', '报价已修改']

/**
 * Converts a contract for lists and detail pages, without its lines. `amount_balance` is the amount for which no payment or
 * debt exists yet.
 */
export function toContractReply(contract: Contract) {
  const head = omit(
    contract,
    'product_list',
    'goods_names',
    'quoted_price_list',
    'answers',
    'profit_links',
    'goods_balance',
    'goods_delivered',
  )
  const deliver_status = deliveryStatus(contract)
  return {
    ...toReply(salesContract, head),
    amount_balance: formatAmount(openContractAmount(contract)),
    deliver_quantity: round(-contract.goods_delivered, 6), // the field is negative
    ...approvalStatusReply(contract),
    deliver_status,
    deliver_status_cn: statusTexts[deliver_status]!,
    quote_status_cn: quoteTexts[contract.quote_status] ?? '',
  }
}
/** Returns whether the contract with this id belongs to sales or to purchases. Sales if there is no such contract. */
export const getContractSide = (book: Book, id: string | number | undefined): TradeSide =>
  book.withHiddenRecords.find(tradeSides.purchase.contract.kind, id, { includeDeleted: true })
    ? tradeSides.purchase
    : tradeSides.sales
