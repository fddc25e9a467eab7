import { type Book, round } from '../core'
import { type Account, account, chargeRule } from '../records/masterData/accounts'

/** Adds the sample payment accounts to a new book, and returns them. The first two are cash and bank. */
export function createAccounts(book: Book): Account[] {
  const addChargeRule = (charge_name: string, charge_rate: number, limits = {}) =>
    book.save(chargeRule, { charge_name, charge_rate, user_name: book.actor.user.name, ...limits }).id
  const codeRule = addChargeRule('收款码', 0.38)
  // `is_advance` adds a minimum and a maximum.
  const cardRule = addChargeRule('刷卡机', 0.6, { is_advance: 1, min_amount: 0.5, max_amount: 80 })
  return [
    book.patch(account, book.first(account)!.id, { initial_balance: 3000 }),
    ...[
      {
        paytype_name: '对公账号',
        initial_balance: 86000,
        bank: '城东支行',
        account_name: '青禾商贸有限公司',
      },
      { paytype_name: '微信', initial_balance: 5200, charge_id: codeRule },
      { paytype_name: '支付宝', initial_balance: 2600, charge_id: codeRule },
      { paytype_name: '银行卡', initial_balance: 12000, charge_id: cardRule },
    ].map((each, index) => book.save(account, { ...each, sort_id: index + 2 })),
  ]
}

/**
 * Returns the handling charge for a payment to an account, as the fields `charge_id` and `charge_amount` of a bill. Returns
 * {} if the account charges nothing.
 */
export function calculateChargeFields(book: Book, { charge_id }: Account, receivedAmount: number) {
  const rule = book.find(chargeRule, charge_id)
  if (!rule) return {}
  const { charge_rate: percent, min_amount, max_amount } = rule
  const maxCharge = max_amount || Infinity
  const charge = Math.max(min_amount, Math.min(maxCharge, (receivedAmount * percent) / 100))
  return { charge_id, charge_amount: round(charge) }
}
