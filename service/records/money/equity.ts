import { approvalCodes, revocationCodes } from '../../../src/shared/approvals'
import { accountFlows } from '../../../src/shared/moneyFlows'
import { investmentTypes } from '../../../src/shared/equity'
import {
  customFieldValues,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  money,
  text,
  type Effect,
  type StoredRecord,
} from '../../core'

// Payments between the company and its shareholders.

const equityFields = {
  /** 1 capital paid in, 2 capital withdrawn, 0 for a dividend. */
  category_id: int,
  date,
  /** Below 0 for withdrawn capital. */
  money,
  paytype_id: idOf('account'),
  paytype_name: text,
  sponsor_id: idOf('category.shareholder'),
  sponsor_name: text,
  detail: text,
  charge_id: idOf('chargeRule', { isWeak: true }),
  charge_amount: money,
  attach_list: attachments,
  answers: customFieldValues,
}
export type ShareholderBill = StoredRecord<typeof equityFields>

const commonOptions = {
  dataset: 'equity',
  category_id: false, // The ids are fixed numbers, not records of the book's categories.
  module: 'investmentbonus_list',
  canBeRestored: true,
  required: {
    money: '输入金额不能为0',
    paytype_id: '支付账户不能为空',
    date: '时间不能为空',
    sponsor_id: '股东不能为空',
  },
  amount: 'money',
} as const

const accountEffects = (
  { paytype_id: item, charge_amount: charge }: ShareholderBill,
  amount: number,
  flow: number,
): Effect[] => [{ ledger: 'account', item, amount, charge, flow }]

export const investmentTitles: Record<number, string> = {
  [investmentTypes.investment]: '股东投资',
  [investmentTypes.withdrawal]: '股东撤资',
}

/** Capital that a shareholder has paid in or withdrawn. */
export const investment = defineKind('investment', equityFields, {
  ...commonOptions,
  searchFields: ['detail', 'sponsor_name'],
  title: '股东投资',
  variantField: 'category_id',
  variantTitles: investmentTitles,
  approvalCode: approvalCodes.investment,
  revocationCode: revocationCodes.investment,
  moneyFlows: [accountFlows.investment],
  effects: (bill) => accountEffects(bill, bill.money, accountFlows.investment),
})

/** A dividend: profit that was paid out to a shareholder. */
export const dividend = defineKind('dividend', equityFields, {
  ...commonOptions,
  searchFields: ['detail', 'sponsor_name'],
  title: '股东分红',
  approvalCode: approvalCodes.dividend,
  revocationCode: revocationCodes.dividend,
  moneyFlows: [accountFlows.dividend],
  effects: (bill) => accountEffects(bill, -bill.money, accountFlows.dividend),
})
