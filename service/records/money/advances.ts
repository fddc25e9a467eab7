import {
  type AdvanceSide as SideName,
  findAdvanceOperation,
  advanceTypes as advance,
} from '../../../src/shared/advanceOperations'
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
import { concerning } from '../basics/concerning'

// Money that a counterparty has paid in advance, lent or left as a deposit, and the same the other way round. Each side
// is a ledger: its items are the types of advances, its parties the counterparties. A record holds more or less of one.
// What an income or expense bill uses up is booked by the bill itself, and listed beside these records.

export { advance }

const shape = {
  voucher_no: serverOnly(text),
  /** Which operation it is, and what of the counterparty's it moves. */
  add_type: text,
  advance_type: int,
  /** Below 0 for what goes back, or what a document uses up. */
  amount: money,
  date,
  paytype_id: idOf('account'),
  paytype_name: text,
  charge_id: idOf('chargeRule', { isWeak: true }),
  charge_amount: money,
  /** What a loan is to cost; told, and not booked. */
  interest: money,
  detail: text,
  sponsor_id: idOf(['category.sponsor', 'employee']),
  sponsor_name: text,
  ...concerning,
  attach_list: attachments,
  answers: customFieldValues,
}
export type Advance = StoredRecord<typeof shape>

/** In front of a record's number. */
const letters = { prereceivable: 'YS', prepayable: 'YF' }
/** The number that a record has from its entry on, whatever rule the company makes for others by then. */
export const numbered =
  (side: SideName) =>
  ({ voucher_no, id, add_time }: Pick<Advance, 'voucher_no' | 'id' | 'add_time'>, book: Book) => ({
    voucher_no: voucher_no || book.numberPrefix(letters[side], 'finance', add_time) + id,
  })

const declare = (
  side: SideName,
  title: string,
  { sign, flow, approval }: { sign: 1 | -1; flow: number; approval: number },
) =>
  defineKind(side, shape, {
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
    approvalCode: approval,
    revocationCode: approval + 2,
    canBeRestored: true,
    moneyFlows: [flow],
    deriveFields: numbered(side),
    migrateFields: numbered(side),
    effects: ({ advance_type, payee_id, amount, paytype_id, charge_amount }): Effect[] => [
      { ledger: side, item: advance_type, party: payee_id, amount },
      ...(paytype_id
        ? [{ ledger: 'account', item: paytype_id, amount: sign * amount, charge: charge_amount, flow }]
        : []),
    ],
  })

export const prereceivable = declare('prereceivable', '预收款', { sign: 1, flow: 3, approval: 71 })
export const prepayable = declare('prepayable', '预付款', { sign: -1, flow: 4, approval: 81 })

/** What people call money of a type. */
export const advanceNames: Record<SideName, Record<number, string>> = {
  prereceivable: { [advance.goods]: '预收货款', [advance.loan]: '借款', [advance.deposit]: '押金' },
  prepayable: { [advance.goods]: '预付货款', [advance.loan]: '借出款', [advance.deposit]: '押金' },
}
const held = (side: SideName) =>
  notBelow0(({ item, before }) => {
    const name = advanceNames[side][item]
    return `${name}余额不足,该单位当前${name}余额为${formatAmount(before.amount)}元`
  })
defineLedger('prereceivable', held('prereceivable'), { owner: 'party' })
defineLedger('prepayable', held('prepayable'), { owner: 'party' })
