import { type Book, int, defineKind, optional, sortOrder, rate, refuse, text } from '../../core'
import { type Counterparty, counterparty } from '../masterData/counterparties'

// A member is a counterparty with a member card. Its debts and advances are stored like those of other customers; its
// balance, points and packages have ledgers of their own.

/** A level of members, who all get the same discount. */
export const memberLevel = defineKind(
  'memberLevel',
  {
    level_name: text,
    /** Tenths of the price that the members pay: 9.5 is 5 % off, 0 is free. Undefined is the full price. */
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

/** The rules by which members earn and spend points. Each book has one record, see `getPointsRules`. */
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
/** Returns the book's rules for earning and spending points. Creates them with all points switched off if there are none. */
export const getPointsRules = (book: Book) => book.withHiddenRecords.getOrCreate(memberSetting)
/** Changes the given fields of the book's points rules. */
export const savePointsRules = (book: Book, fields: object) =>
  book.save(memberSetting, fields, getPointsRules(book).id)

/** Returns the member with this id. Refuses if there is no such counterparty, or if the counterparty isn't a member. */
export function requireMember(book: Book, id: number | string | undefined): Counterparty {
  const party = book.get(counterparty, id)
  return party.is_member ? party : refuse('该会员不存在或已被删除')
}
