import { ContractInvoiceServiceUrl, StockServiceUrl } from '@/shared/services'
import type { PageName, Query } from '@/shell/pages'

// Names of services, actions and pages that differ between the profit of orders and of contracts. Their pages share
// components.

export interface ProfitConfig {
  service: string
  idField: 'salesId' | 'contractId'
  /** Field with the type of the record, which pages pass on. */
  typeField: 'op_type' | 'contract_type'
  sheet: { get: string; info: string; save: string }
  links: { get: string; list: string; save: string }
  lines: { get: string; info: string; save: string }
  /** Manually entered commissions. */
  others: { get: string; list: string; save: string }
  pages: { links: PageName; costs: PageName; commissions: PageName }
  /** The profit contains the total cost of the goods, and lines contain the returned quantities. */
  hasCostTotal: boolean
}

export const profitConfigs: Record<'order' | 'contract', ProfitConfig> = {
  order: {
    service: StockServiceUrl,
    idField: 'salesId',
    typeField: 'op_type',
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
    hasCostTotal: true,
  },
  contract: {
    service: ContractInvoiceServiceUrl,
    idField: 'contractId',
    typeField: 'contract_type',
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
    hasCostTotal: false,
  },
}

/** Returns whether the user can change costs and commissions. True if the reply doesn't say so; the service then refuses. */
export const canEditProfit = (reply: Record<string, any> | undefined) =>
  `${reply?.action_list?.commission_edit}` !== '0'

/**
 * Returns the order or contract that a profit page shows, as request fields. The id and type come from the page's `query`.
 * - `deal`: id and type, such as `{ salesId: '7', op_type: '1' }`.
 * - `idFields`: only the id, such as `{ salesId: '7' }`.
 * - `hasDeal`: false if the query contains no id.
 */
export function getQueriedDeal({ idField, typeField }: ProfitConfig, query: Query) {
  const deal = { [idField]: query[idField] || '0', [typeField]: query[typeField] || '1' }
  return { deal, idFields: { [idField]: deal[idField]! }, hasDeal: Number(deal[idField]) > 0 }
}
