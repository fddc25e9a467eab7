import type { ModuleKey } from '@/shared/rights'

/** Labels, actions and fields that differ between other inbound orders (`op_type` 1) and outbound orders (2). */
export interface OtherOrderSide {
  op_type: 1 | 2
  label: '其它入库' | '其它出库'
  directionLabel: '入库' | '出库'
  module: ModuleKey
  /** Id of its custom fields. */
  channel_id: 11 | 12
  /** Code for the goods pickers, see `shared/comeTypes.ts`. */
  comeType: 8 | 9
  list: { action: string; rows: string }
  idField: 'inboundId' | 'outboundId'
  infoField: 'inboundInfo' | 'outboundInfo'
  getAction: 'GetInboundInfo' | 'GetOutboundInfo'
  saveAction: 'SaveInbound' | 'SaveOutbound'
  removeAction: 'DeleteInbound' | 'DeleteOutbound'
  revokeAction: 'RevokeInbound' | 'RevokeOutbound'
  /** Entry of `action_list` that allows a stock step. */
  stepFlag: 'stock_in' | 'stock_out'
}

const inbound: OtherOrderSide = {
  op_type: 1,
  label: '其它入库',
  directionLabel: '入库',
  module: 'stock_inbound_list',
  channel_id: 11,
  comeType: 8,
  list: { action: 'GetInboundList', rows: 'InboundList' },
  idField: 'inboundId',
  infoField: 'inboundInfo',
  getAction: 'GetInboundInfo',
  saveAction: 'SaveInbound',
  removeAction: 'DeleteInbound',
  revokeAction: 'RevokeInbound',
  stepFlag: 'stock_in',
}
const outbound: OtherOrderSide = {
  op_type: 2,
  label: '其它出库',
  directionLabel: '出库',
  module: 'stock_outbound_list',
  channel_id: 12,
  comeType: 9,
  list: { action: 'GetOutboundList', rows: 'OutboundList' },
  idField: 'outboundId',
  infoField: 'outboundInfo',
  getAction: 'GetOutboundInfo',
  saveAction: 'SaveOutbound',
  removeAction: 'DeleteOutbound',
  revokeAction: 'RevokeOutbound',
  stepFlag: 'stock_out',
}

/** Returns the inbound side if the page's query has `op_type` 1, otherwise the outbound side. */
export const otherOrderSideOf = ({ op_type }: Record<string, string | undefined>) =>
  Number(op_type) === 1 ? inbound : outbound
