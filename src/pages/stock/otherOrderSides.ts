import type { ModuleKey } from '@/shared/rights'
import { channelIds, type ChannelId } from '@/shared/customFields'
import { comeTypeCodes, type ComeTypeCode } from '@/shared/comeTypes'
import { type StockOrderType, stockOrderTypes } from '@/shared/stock'

/** Labels, actions and fields that differ between other inbound and outbound orders. */
export interface OtherOrderSide {
  op_type: StockOrderType
  label: '其它入库' | '其它出库'
  directionLabel: '入库' | '出库'
  module: ModuleKey
  /** Id of its custom fields. */
  channel_id: ChannelId
  /** Code for the goods pickers, see `shared/comeTypes.ts`. */
  comeType: ComeTypeCode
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
  op_type: stockOrderTypes.inbound,
  label: '其它入库',
  directionLabel: '入库',
  module: 'stock_inbound_list',
  channel_id: channelIds.inbound,
  comeType: comeTypeCodes.inbound,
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
  op_type: stockOrderTypes.outbound,
  label: '其它出库',
  directionLabel: '出库',
  module: 'stock_outbound_list',
  channel_id: channelIds.outbound,
  comeType: comeTypeCodes.outbound,
  list: { action: 'GetOutboundList', rows: 'OutboundList' },
  idField: 'outboundId',
  infoField: 'outboundInfo',
  getAction: 'GetOutboundInfo',
  saveAction: 'SaveOutbound',
  removeAction: 'DeleteOutbound',
  revokeAction: 'RevokeOutbound',
  stepFlag: 'stock_out',
}

/** Returns the side for the `op_type` in a page's query. Any other value than that of inbound orders means outbound. */
export const parseOtherOrderSide = ({ op_type }: Record<string, string | undefined>) =>
  Number(op_type) === stockOrderTypes.inbound ? inbound : outbound
