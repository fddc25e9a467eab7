import { InvestmentBonusServiceUrl } from '@/shared/services'
import { channelIds } from '@/shared/customFields'
import { equityTypes } from '@/common/recordPages'

// Investments and dividends have the same pages. These are the labels, actions and pages that differ.

const service = InvestmentBonusServiceUrl

const investment = {
  kind: 'investment',
  bill_type: equityTypes.investment,
  idField: 'investmentId',
  title: '股东投资',
  entry: {
    page: 'addInvestment',
    titles: ['添加股东投资信息', '编辑股东投资信息'],
    save: 'SaveInvestment',
    channel_id: channelIds.investment,
    /** Whether handling charges are calculated by the account's rule. Otherwise the user enters them. */
    usesChargeRules: true,
  },
  read: { service, action: 'GetInvestmentInfo', info: 'InvestmentInfo' },
  list: { service, action: 'GetInvestmentList', rows: 'InvestmentList' },
  audit: 'AuditInvestment',
  applyRevoke: 'ApplyRevokeInvestment',
  auditRevoke: 'AuditRevokeInvestment',
  remove: 'DeleteInvestment',
  /** Message after an approval. */
  audited: '操作成功',
} as const

const dividend = {
  kind: 'dividend',
  bill_type: equityTypes.dividend,
  idField: 'bonusId',
  title: '股东分红',
  entry: {
    page: 'addBonus',
    titles: ['添加股东分红', '编辑股东分红'],
    save: 'SaveBonus',
    channel_id: channelIds.dividend,
    usesChargeRules: false,
  },
  read: { service, action: 'GetBonusInfo', info: 'BonusInfo' },
  list: { service, action: 'GetBonusList', rows: 'BonusList' },
  audit: 'AuditBonus',
  applyRevoke: 'ApplyRevokeBonus',
  auditRevoke: 'AuditRevokeBonus',
  remove: 'DeleteBonus',
  audited: '操作账单成功',
} as const

export const equitySides = { investment, dividend }
export type EquitySide = typeof investment | typeof dividend
export const equitySideByCode = (code: unknown): EquitySide =>
  Number(code) === equityTypes.dividend ? dividend : investment
