import {
  answers,
  attachments,
  code,
  date,
  idOf,
  kind,
  money,
  text,
  type Effect,
  type Stored,
} from '../../books'

// The money that passes between the company and its shareholders.

const shape = {
  /** Capital paid in (1) or taken out (2); a dividend is neither. */
  category_id: code,
  date,
  /** Below 0 for capital that was withdrawn. */
  money,
  paytype_id: idOf('account'),
  paytype_name: text,
  sponsor_id: idOf('category.shareholder'),
  sponsor_name: text,
  detail: text,
  charge_id: idOf('chargeRule', { weak: true }),
  charge_amount: money,
  attach_list: attachments,
  answers,
}
export type ShareholderBill = Stored<typeof shape>

const common = {
  data: 'equity',
  category_id: false, // the books' own categories have ids of their own
  module: 'investmentbonus_list',
  comesBack: true,
  required: {
    money: '输入金额不能为0',
    paytype_id: '支付账户不能为空',
    date: '时间不能为空',
    sponsor_id: '股东不能为空',
  },
  amount: 'money',
} as const

const through = (
  { paytype_id: item, charge_amount: charge }: ShareholderBill,
  amount: number,
  flow: number,
): Effect[] => [{ ledger: 'account', item, amount, charge, flow }]

export const investmentNames: Record<number, string> = { 1: '股东投资', 2: '股东撤资' }

/** Capital that a shareholder has paid in or taken out. */
export const investment = kind('investment', shape, {
  ...common,
  search: ['detail', 'sponsor_name'],
  title: '股东投资',
  subKind: 'category_id',
  titles: investmentNames,
  approval: 1001,
  revocation: 1043,
  flows: [5],
  effects: (bill) => through(bill, bill.money, 5),
})

/** Profit that was paid out to a shareholder. */
export const dividend = kind('dividend', shape, {
  ...common,
  search: ['detail', 'sponsor_name'],
  title: '股东分红',
  approval: 1002,
  revocation: 1044,
  flows: [6],
  effects: (bill) => through(bill, -bill.money, 6),
})
