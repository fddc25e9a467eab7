import { ContractInvoiceServiceUrl, StockServiceUrl } from '@/shared/services'
import type { PageName, Query } from '@/shell/pages'

// Orders and contracts tell in the same way what they have earned; their services have other names for it.

export interface ProfitSide {
  service: string
  id: 'salesId' | 'contractId'
  /** The sort of the record, as pages hand it on. */
  sort: 'op_type' | 'contract_type'
  sheet: { get: string; info: string; save: string }
  links: { get: string; list: string; save: string }
  lines: { get: string; info: string; save: string }
  /** What staff gets besides what its lines bring. */
  others: { get: string; list: string; save: string }
  pages: { links: PageName; costs: PageName; commissions: PageName }
  /** The sheet tells what the goods have cost in all, and lines what has come back of them. */
  tellsAll: boolean
}

export const profitSides: Record<'order' | 'contract', ProfitSide> = {
  order: {
    service: StockServiceUrl,
    id: 'salesId',
    sort: 'op_type',
    sheet: { get: 'GetSalesProfitInfo', info: 'SalesProfitInfo', save: 'SaveSalesProfit' },
    links: { get: 'GetSalesRelation', list: 'SalesRelationList', save: 'SaveSalesRelation' },
    lines: { get: 'GetSalesInfo', info: 'salesInfo', save: 'SaveSalesCommission' },
    others: {
      get: 'GetSalesOtherCommission',
      list: 'SalesOtherCommissionList',
      save: 'SaveSalesOtherCommission',
    },
    pages: {
      links: 'commonProfitsOtherCost',
      costs: 'erpSalesProfitsPurchaseCost',
      commissions: 'erpSalesCommission',
    },
    tellsAll: true,
  },
  contract: {
    service: ContractInvoiceServiceUrl,
    id: 'contractId',
    sort: 'contract_type',
    sheet: { get: 'GetContractProfitInfo', info: 'ContractProfitInfo', save: 'SaveContractProfit' },
    links: { get: 'GetContractRelation', list: 'ContractRelationList', save: 'SaveContractRelation' },
    lines: { get: 'GetContractInfo', info: 'ContactInfo', save: 'SaveContractCommission' },
    others: {
      get: 'GetContractOtherCommission',
      list: 'ContractOtherCommissionList',
      save: 'SaveContractOtherCommission',
    },
    pages: {
      links: 'commonAgreementProfitsOtherCost',
      costs: 'agreementProfitsPurchaseCost',
      commissions: 'agreementCommission',
    },
    tellsAll: false,
  },
}

/** Whether its user may change what a profit is made of. Services that don't say so refuse what he may not. */
export const isChangeable = (told: Record<string, any> | undefined) =>
  `${told?.action_list?.commission_edit}` !== '0'

/** The record that a page is about, as its requests and the pages above it name it. */
export function dealIn({ id, sort }: ProfitSide, query: Query) {
  const deal = { [id]: query[id] || '0', [sort]: query[sort] || '1' }
  return { deal, only: { [id]: deal[id]! }, exists: Number(deal[id]) > 0 }
}
