import type { ModuleKey } from '@/shared/rights'

/** What differs between other inbound orders (1) and other outbound ones (2). */
export interface OrderSide {
  op_type: 1 | 2
  what: '其它入库' | '其它出库'
  way: '入库' | '出库'
  module: ModuleKey
  /** Its custom fields. */
  channel_id: 11 | 12
  /** How the pickers of goods know it. */
  comeType: 8 | 9
  list: { action: string; rows: string }
  id: 'inboundId' | 'outboundId'
  info: 'inboundInfo' | 'outboundInfo'
  get: 'GetInboundInfo' | 'GetOutboundInfo'
  save: 'SaveInbound' | 'SaveOutbound'
  remove: 'DeleteInbound' | 'DeleteOutbound'
  revoke: 'RevokeInbound' | 'RevokeOutbound'
  /** The flag that tells that its goods still wait. */
  waits: 'stock_in' | 'stock_out'
}

const inbound: OrderSide = {
  op_type: 1,
  what: '其它入库',
  way: '入库',
  module: 'stock_inbound_list',
  channel_id: 11,
  comeType: 8,
  list: { action: 'GetInboundList', rows: 'InboundList' },
  id: 'inboundId',
  info: 'inboundInfo',
  get: 'GetInboundInfo',
  save: 'SaveInbound',
  remove: 'DeleteInbound',
  revoke: 'RevokeInbound',
  waits: 'stock_in',
}
const outbound: OrderSide = {
  op_type: 2,
  what: '其它出库',
  way: '出库',
  module: 'stock_outbound_list',
  channel_id: 12,
  comeType: 9,
  list: { action: 'GetOutboundList', rows: 'OutboundList' },
  id: 'outboundId',
  info: 'outboundInfo',
  get: 'GetOutboundInfo',
  save: 'SaveOutbound',
  remove: 'DeleteOutbound',
  revoke: 'RevokeOutbound',
  waits: 'stock_out',
}

/** Whatever a page was opened with, only 1 is an inbound order. */
export const orderSideOf = ({ op_type }: Record<string, string | undefined>) =>
  Number(op_type) === 1 ? inbound : outbound
