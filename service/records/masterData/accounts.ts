import { moneyFlows, accountFlows } from '../../../src/shared/moneyFlows'
import {
  type StoredRecord,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  anyBalance,
  defineLedger,
  money,
  sortOrder,
  rate,
  text,
} from '../../core'

/** Names of the movements of money, by the code `flow` in the ledger 'account'. */
export const flowNamesByCode = Object.fromEntries(
  Object.entries(moneyFlows).map(([flow, { name }]) => [flow, name]),
) as Record<number, string>
const flows = Object.keys(moneyFlows).map(Number)
/** Codes of the movements that take money out of an account. */
export const outgoingFlows = flows.filter((flow) => moneyFlows[flow as keyof typeof moneyFlows].out)
/** SQL condition for movements that totals count as income or expenses: all but transfers and opening balances. */
export const earnedOrSpentSql = `flow < ${accountFlows.transferIn}`

defineLedger('account', anyBalance, { flows })

/** A payment account. Its balance is in the ledger 'account', with its id as `item`. */
export const account = defineKind(
  'account',
  {
    paytype_name: text,
    initial_balance: money,
    sort_id: sortOrder,
    is_default: int,
    /** Id of its default charge rule; 0 for none. */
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
      { ledger: 'account', item: id, amount: initial_balance, flow: accountFlows.openingBalance },
    ],
  },
)
export type Account = StoredRecord<(typeof account)['shape']>

/**
 * Rule for the handling charge on incoming payments: a rate in percent. If `is_advance` is 1, also a fixed part, a maximum
 * and a minimum.
 */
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

/** Transfer between two accounts. The source account pays the charge. */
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
    // Users who can see one of the two accounts can see the transfer, see `core/visibility.ts`.
    payee_id: 'transfer_paytype_id',
    searchFields: ['remark', 'paytype_name', 'transfer_paytype_name'],
    moneyFlows: [accountFlows.transferIn, accountFlows.transferOut],
    effects: ({ paytype_id, transfer_paytype_id, amount, charge_amount }) => [
      {
        ledger: 'account',
        item: paytype_id,
        amount: -amount,
        charge: charge_amount,
        flow: accountFlows.transferOut,
      },
      { ledger: 'account', item: transfer_paytype_id, amount, flow: accountFlows.transferIn },
    ],
  },
)
