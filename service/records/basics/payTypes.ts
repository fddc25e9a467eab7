import { type Book, type User, refuse } from '../../core'
import { type Account, account, chargeRule } from './accounts'
import { usualOf } from './usual'

// Payment accounts as the category service knows them: entries of a list like any other. Whoever enters bills may
// read it, so that it tells neither balances nor bank data.

export function payTypes(book: Book, user: User, keyword?: string) {
  const rules = chargeRules(book)
  const { paytype_id } = usualOf(book, user.id)
  const isDefault = ({ id, is_default }: Account) => (paytype_id ? id === paytype_id : is_default === 1)
  return book.all(account, { keyword, order: 'sort_id' }).map((each) => {
    const charge_info = rules.get(each.charge_id)
    return {
      id: each.id,
      category_id: each.id,
      category_name: each.paytype_name,
      sort_id: each.sort_id,
      add_time: each.add_time,
      is_default: isDefault(each) ? 1 : 0,
      charge_id: charge_info ? each.charge_id : 0,
      charge_info: charge_info ?? '',
    }
  })
}

export const chargeRules = (book: Book) => new Map(book.all(chargeRule).map((rule) => [rule.id, rule]))

/** An account that money has moved through, or that a record waits to move it through, has to stay. */
export function removePayType(book: Book, id: string | undefined): void {
  const { id: item } = book.get(account, id)
  const [used] = book.query(
    `select 1 from effects where book = @book and ledger = 'account' and item = @item and flow <> 11
     union all
     select 1 from records where book = @book and deleted = 0
       and (paytype_id = @item or (audit_status <> 3 and instr(fields, @named))) limit 1`,
    { item, named: `_id":${item},` },
  )
  if (used) refuse('该支付账户已有账单,不能删除')
  book.remove(account, item)
}
