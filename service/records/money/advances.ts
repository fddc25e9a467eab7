import {
  type AdvanceSide as SideName,
  findAdvanceOperation,
  advanceTypes,
} from '../../../src/shared/advanceOperations'
import { approvalCodes, revocationCodes } from '../../../src/shared/approvals'
import { accountFlows } from '../../../src/shared/moneyFlows'
import {
  type Book,
  type Effect,
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  defineLedger,
  money,
  notBelow0,
  serverOnly,
  text,
  formatAmount,
} from '../../core'
import { accountingDimensions } from '../masterData/accountingDimensions'

// Advances: money that a counterparty has paid in advance, lent to the company or left as a deposit, and the same from the
// company to a counterparty. Each side has a ledger, in which `item` is the type of the advance and `party` the
// counterparty. If an advance pays an income or expense bill, the bill makes the posting. Lists show it together with these
// records.

export { advanceTypes }

const advanceFields = {
  voucher_no: serverOnly(text),
  /** The code of the operation, and the type of advance that it changes. */
  add_type: text,
  advance_type: int,
  /** Below 0 for a refund, and for the part that a document has used. */
  amount: money,
  date,
  paytype_id: idOf('account'),
  paytype_name: text,
  charge_id: idOf('chargeRule', { isWeak: true }),
  charge_amount: money,
  /** Agreed interest of a loan. It is only shown, not booked. */
  interest: money,
  detail: text,
  sponsor_id: idOf(['category.sponsor', 'employee']),
  sponsor_name: text,
  ...accountingDimensions,
  attach_list: attachments,
  answers: customFieldValues,
}
export type Advance = StoredRecord<typeof advanceFields>

/** Prefixes of the voucher numbers. */
const numberPrefixes = { prereceivable: 'YS', prepayable: 'YF' }
/**
 * Creates a function that returns the `voucher_no` of a new record. An existing number stays, even if the company has
 * changed its numbering rule.
 */
export const deriveVoucherNumber =
  (side: SideName) =>
  ({ voucher_no, id, add_time }: Pick<Advance, 'voucher_no' | 'id' | 'add_time'>, book: Book) => ({
    voucher_no: voucher_no || book.numberPrefix(numberPrefixes[side], 'finance', add_time) + id,
  })

const defineAdvance = (
  side: SideName,
  title: string,
  {
    sign, // 1 if an advance brings money into the account, -1 if it takes money out
    flow,
    ...approvalOptions
  }: { sign: 1 | -1; flow: number; approvalCode: number; revocationCode: number },
) =>
  defineKind(side, advanceFields, {
    title,
    linkDetails: ({ add_type, amount }) => ({
      category_name: findAdvanceOperation(add_type, side)?.title ?? '预收款对冲预付款',
      amount: formatAmount(Math.abs(amount)),
    }),
    dataset: side,
    module: `${side}_list`,
    type: 'advance_type',
    required: {
      payee_id: '来往单位不能为空',
      amount: '输入金额不能为0',
      date: '提交账单时间不能为空',
    },
    searchFields: ['detail', 'payee_name', 'sponsor_name'],
    ...approvalOptions,
    canBeRestored: true,
    moneyFlows: [flow],
    deriveFields: deriveVoucherNumber(side),
    effects: ({ advance_type, payee_id, amount, paytype_id, charge_amount }): Effect[] => [
      { ledger: side, item: advance_type, party: payee_id, amount },
      // Offsets between advances have no account.
      ...(paytype_id
        ? [{ ledger: 'account', item: paytype_id, amount: sign * amount, charge: charge_amount, flow }]
        : []),
    ],
  })

export const prereceivable = defineAdvance('prereceivable', '预收款', {
  sign: 1,
  flow: accountFlows.advanceReceived,
  approvalCode: approvalCodes.advanceReceived,
  revocationCode: revocationCodes.advanceReceived,
})
export const prepayable = defineAdvance('prepayable', '预付款', {
  sign: -1,
  flow: accountFlows.advancePaid,
  approvalCode: approvalCodes.advancePaid,
  revocationCode: revocationCodes.advancePaid,
})

/** Names of the types of advances, for messages. */
export const advanceTypeNames: Record<SideName, Record<number, string>> = {
  prereceivable: {
    [advanceTypes.goods]: '预收货款',
    [advanceTypes.loan]: '借款',
    [advanceTypes.deposit]: '押金',
  },
  prepayable: {
    [advanceTypes.goods]: '预付货款',
    [advanceTypes.loan]: '借出款',
    [advanceTypes.deposit]: '押金',
  },
}
const notOverdrawn = (side: SideName) =>
  notBelow0(({ item, before }) => {
    const name = advanceTypeNames[side][item]
    return `${name}余额不足,该单位当前${name}余额为${formatAmount(before.amount)}元`
  })
defineLedger('prereceivable', notOverdrawn('prereceivable'), { owner: 'party' })
defineLedger('prepayable', notOverdrawn('prepayable'), { owner: 'party' })
