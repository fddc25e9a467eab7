import { type Book, round, toReply, approvalStatusText, formatAmount } from '../../core'
import { type Contract, openOf, salesContract } from './contracts'
import { type TradeSide, tradeSides } from './sides'

/** How far a contract has come, by the codes that pages have for it. */
export const deliverStates = {
  intended: 1,
  awaiting: 11,
  waits: 2,
  begun: 3,
  done: 4,
}
const stateTexts: Record<number, string> = {
  [deliverStates.intended]: '意向合同',
  [deliverStates.awaiting]: '审核中',
  [deliverStates.waits]: '待交付',
  [deliverStates.begun]: '交付中',
  [deliverStates.done]: '交付完成',
}
const stateOf = ({ audit_status, goods_delivered, goods_balance }: Contract) => {
  if (audit_status !== 3) return audit_status === 1 ? deliverStates.awaiting : deliverStates.intended
  if (!goods_delivered) return deliverStates.waits
  return goods_balance ? deliverStates.begun : deliverStates.done
}
/** The contracts in such a state. */
export function inState(state: string | undefined): object {
  const asked: Record<number, object> = {
    [deliverStates.intended]: { audit_status: [0, 2] },
    [deliverStates.awaiting]: { audit_status: 1 },
    [deliverStates.waits]: { audit_status: 3, goods_delivered: 0 },
    [deliverStates.begun]: { audit_status: 3, goods_delivered: { not: 0 }, goods_balance: { not: 0 } },
    [deliverStates.done]: { audit_status: 3, goods_delivered: { not: 0 }, goods_balance: 0 },
  }
  return asked[Number(state)] ?? {}
}

const quoteTexts = ['', '已发送报价单', '报价已修改']

/** A contract without its lines, as lists and other pages show it. */
export function shownContract(contract: Contract) {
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
  const deliver_status = stateOf(contract)
  return {
    ...toReply(salesContract, head),
    amount_balance: formatAmount(openOf(contract)),
    deliver_quantity: round(-goods_delivered, 6),
    status: contract.audit_status,
    status_cn: approvalStatusText(contract),
    deliver_status,
    deliver_status_cn: stateTexts[deliver_status]!,
    quote_status_cn: quoteTexts[contract.quote_status] ?? '',
  }
}
/** Actions name a contract of either side by its id alone. */
export const sideOfContract = (book: Book, id: string | number | undefined): TradeSide =>
  book.unrestricted.find(tradeSides.purchase.contract.kind, id, true) ? tradeSides.purchase : tradeSides.sales
