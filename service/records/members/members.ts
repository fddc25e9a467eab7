import { type Book, code, kind, optional, place, rate, refuse, text } from '../../books'
import { type Counterparty, counterparty } from '../basics/counterparties'

// A member is a counterparty with a card: its debts and advances are those of any customer. What it holds besides, such
// as balance and points, lies in ledgers of its own, whose item it is.

/** A class of members, who all pay the same part of the price. */
export const memberLevel = kind(
  'memberLevel',
  {
    level_name: text,
    /** In tenths of the price: 9.5 is 5 % off. Left open it is the full price, 0 is free. */
    discount_rate: optional(rate),
    sort_id: place,
    remark: text,
  },
  {
    title: '会员等级',
    data: 'member',
    module: 'level_list',
    called: 'level_name',
    required: { level_name: '请输入会员名称' },
    derive({ discount_rate }) {
      if (Number(discount_rate) > 10) refuse('会员折扣不能大于10')
      if (Number(discount_rate) < 0) refuse('会员折扣不能小于0')
      return {}
    },
  },
)

/** How a book's members earn points, and what these pay for. There is always one: `pointsRules`. */
const memberSetting = kind(
  'memberSetting',
  {
    is_made_integral: code,
    one_yuan_to_integral: rate,
    is_recharge_made_integral: code,
    is_balance_made_integral: code,
    is_cash_made_integral: code,
    is_deduct_integral: code,
    one_integral_to_yuan: rate,
  },
  {
    title: '积分设置',
    data: 'member',
    module: 'member_setting',
    derive({ one_yuan_to_integral, one_integral_to_yuan }) {
      if (one_yuan_to_integral < 0 || one_integral_to_yuan < 0) refuse('数值不能为负数')
      return {}
    },
  },
)
export const pointsRules = (book: Book) => book.whole.only(memberSetting)
export const savePointsRules = (book: Book, fields: object) =>
  book.save(memberSetting, fields, pointsRules(book).id)

/** A member; other counterparties are none. */
export function memberOf(book: Book, id: number | string | undefined): Counterparty {
  const found = book.get(counterparty, id)
  return found.is_member ? found : refuse('该会员不存在或已被删除')
}
