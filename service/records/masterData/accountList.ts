import { auditStatuses } from '../../../src/shared/approvals'
import { accountFlows } from '../../../src/shared/moneyFlows'
import { type Book, type User, balance, formatAmount, refuse } from '../../core'
import { type Account, account, chargeRule } from './accounts'
import { getUserBookDefaults } from './userBookDefaults'

// The category service also lists payment accounts. Everybody who enters bills may read this list, so it contains neither
// balances nor bank details.

/**
 * Returns the payment accounts with the field names of categories, such as `category_name`. `is_default` is 1 for the user's
 * default account; if he has none, for the default account of the book.
 */
export function listAccountsAsCategories(book: Book, user: User, keyword?: string) {
  const rules = chargeRulesById(book)
  const { paytype_id } = getUserBookDefaults(book, user.id)
  const isDefault = ({ id, is_default }: Account) => (paytype_id ? id === paytype_id : is_default === 1)
  return book.all(account, { keyword, order: 'sort_id' }).map((record) => {
    const charge_info = rules.get(record.charge_id)
    return {
      id: record.id,
      category_id: record.id,
      category_name: record.paytype_name,
      sort_id: record.sort_id,
      add_time: record.add_time,
      is_default: isDefault(record) ? 1 : 0,
      charge_id: charge_info ? record.charge_id : 0,
      charge_info: charge_info ?? ('' as const),
    }
  })
}

/** Returns all charge rules of the book, by id. */
export const chargeRulesById = (book: Book) => new Map(book.all(chargeRule).map((rule) => [rule.id, rule]))

/**
 * Deletes a payment account. Refuses if the account has a balance or postings other than its initial balance, or if a bill
 * or an unapproved record uses it.
 */
export function removeAccount(book: Book, id: string | undefined): void {
  const { id: item } = book.get(account, id)
  // Unapproved records have no postings yet, so their JSON is searched for the id.
  const [reference] = book.query(
    `select 1 from effects where book = @book and ledger = 'account' and item = @item and flow <> ${accountFlows.openingBalance}
     union all
     select 1 from records where book = @book and deleted = 0
       and (paytype_id = @item or (audit_status <> ${auditStatuses.approved} and instr(fields, @idInJson))) limit 1`,
    { item, idInJson: `_id":${item},` },
  )
  if (reference) refuse('该支付账户已有账单,不能删除')
  const { amount } = balance(book, 'account', { item })
  if (amount) refuse(`该支付账户还有余额${formatAmount(amount)},不能删除`)
  book.remove(account, item)
}
