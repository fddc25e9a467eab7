import { type Book, int, defineKind, optional, sortOrder, rate, refuse, text } from '../../core'
import { type Counterparty, counterparty } from '../basics/counterparties'

// A member is a counterparty with a card: its debts and advances are those of any customer. What it holds besides, such
// as balance and points, lies in ledgers of its own, whose item it is.

/** A class of members, who all pay the same part of the price. */
export const memberLevel = defineKind(
  'memberLevel',
  {
    level_name: text,
    /** In tenths of the price: 9.5 is 5 % off. Left open it is the full price, 0 is free. */
    discount_rate: optional(rate),
    sort_id: sortOrder,
    remark: text,
  },
  {
    title: '会员等级',
    dataset: 'member',
    module: 'level_list',
    nameField: 'level_name',
    required: { level_name: '请输入会员名称' },
    deriveFields({ discount_rate }) {
      if (Number(discount_rate) > 10) refuse('会员折扣不能大于10')
      if (Number(discount_rate) < 0) refuse('会员折扣不能小于0')
      return {}
    },
  },
)

/** How a book's members earn points, and what these pay for. There is always one: `pointsRules`. */
const memberSetting = defineKind(
  'memberSetting',
  {
    is_made_integral: int,
    one_yuan_to_integral: rate,
    is_recharge_made_integral: int,
    is_balance_made_integral: int,
    is_cash_made_integral: int,
    is_deduct_integral: int,
    one_integral_to_yuan: rate,
  },
  {
    title: '积分设置',
    dataset: 'member',
    module: 'member_setting',
    deriveFields({ one_yuan_to_integral, one_integral_to_yuan }) {
      if (one_yuan_to_integral < 0 || one_integral_to_yuan < 0) refuse('数值不能为负数')
      return {}
    },
  },
)
export const pointsRules = (book: Book) => book.unrestricted.getOrCreate(memberSetting)
export const savePointsRules = (book: Book, fields: object) =>
  book.save(memberSetting, fields, pointsRules(book).id)

/** A member; other counterparties are none. */
export function memberOf(book: Book, id: number | string | undefined): Counterparty {
  const found = book.get(counterparty, id)
  return found.is_member ? found : refuse('该会员不存在或已被删除')
}
