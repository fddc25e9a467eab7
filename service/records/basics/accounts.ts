import { moneyFlows } from '../../../src/shared/moneyFlows'
import {
  type StoredRecord,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  defineLedger,
  money,
  sortOrder,
  rate,
  text,
} from '../../core'

/** What moved money through an account, as the account's flow and ledger name it. */
export const flowNames = Object.fromEntries(
  Object.entries(moneyFlows).map(([flow, { name }]) => [flow, name]),
) as Record<number, string>
const flows = Object.keys(moneyFlows).map(Number)
/** Those that take money out. */
export const outgoing = flows.filter((flow) => moneyFlows[flow as keyof typeof moneyFlows].out)

defineLedger('account', undefined, { flows })

/** A payment account. Its balance is the ledger 'account' under its id. */
export const account = defineKind(
  'account',
  {
    paytype_name: text,
    initial_balance: money,
    sort_id: sortOrder,
    is_default: int,
    /** Its default handling-charge rule; 0 for none. */
    charge_id: idOf('chargeRule', { isWeak: true }),
    bank: text,
    account_name: text,
    bank_account: text,
    remark: text,
  },
  {
    title: '支付账户',
    dataset: 'account',
    module: 'payment_account',
    required: { paytype_name: '账户名称不能为空' },
    nameField: 'paytype_name',
    copyOverrides: () => ({ initial_balance: 0, is_default: 0 }),
    searchFields: ['paytype_name'],
    effects: ({ id, initial_balance }) => [
      { ledger: 'account', item: id, amount: initial_balance, flow: 11 },
    ],
  },
)
export type Account = StoredRecord<(typeof account)['shape']>

/** What an account takes off money received: a rate in percent and, when advanced, a fixed part, a cap and a floor. */
export const chargeRule = defineKind(
  'chargeRule',
  {
    charge_name: text,
    charge_rate: rate,
    is_advance: int,
    cumulative_amount: money,
    max_amount: money,
    min_amount: money,
    user_name: text,
  },
  { title: '手续费规则', dataset: 'account', nameField: 'charge_name' },
)
export type ChargeRule = StoredRecord<(typeof chargeRule)['shape']>

/** Money from one account to another. Its charge is the source's. */
export const transfer = defineKind(
  'transfer',
  {
    paytype_id: idOf('account'),
    paytype_name: text,
    transfer_paytype_id: idOf('account'),
    transfer_paytype_name: text,
    amount: money,
    charge_amount: money,
    date,
    remark: text,
    attach_list: attachments,
  },
  {
    title: '账户转账',
    dataset: 'transfer',
    module: 'payment_account',
    required: {
      paytype_id: '请选择转出账户',
      transfer_paytype_id: '请选择转入账户',
      amount: '输入转账金额不能为0',
      date: '请选择转账时间',
    },
    // Whoever sees one of the two accounts sees the transfer: `core/visibility.ts`.
    payee_id: 'transfer_paytype_id',
    searchFields: ['remark', 'paytype_name', 'transfer_paytype_name'],
    moneyFlows: [9, 10],
    effects: ({ paytype_id, transfer_paytype_id, amount, charge_amount }) => [
      { ledger: 'account', item: paytype_id, amount: -amount, charge: charge_amount, flow: 10 },
      { ledger: 'account', item: transfer_paytype_id, amount, flow: 9 },
    ],
  },
)
