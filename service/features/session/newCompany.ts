import { Book, type Db, company, sessions, user } from '../../core'
import { createBook } from '../../records/goods/newBook'

const defaultSettings = {
  order_mode: 1,
  inventory_in_out: 2,
  sales_minus: 1,
  select_product_repeat: 1,
  purchased_sync_price: 1,
  product_sort_field: 1,
  product_sort_type: 1,
  profit_include_tax: 1,
  sales_order_cost_type: 1,
  outbound_order_cost_type: 1,
  minus_stock_is_stat: 1,
  sales_inventory_mode: 1,
  purchase_inventory_mode: 1,
  select_product_show_zero: 1,
  sale_get_last_price: 1,
  product_selector_default_type: 1,
  user_manage_mode: 1,
  profit_statistics_mode: 1,
  amount_thounsand_symbol: 1,
  is_sponsor_include_employee: 1,
  sales_contract_amount_type: 1,
  purchase_contract_amount_type: 1,
  receivable_payable_sort_field: 1,
  receivable_payable_sort_type: 1,
  receivable_payable_cancellation_sort_field: 1,
  receivable_payable_cancellation_sort_type: 1,
  is_app_contact_customer_service: 1,
  show_help: 1,
}

export interface Registration {
  company_name: string
  /** Login name of the administrator. It is also stored as his phone number. */
  user_name: string
  real_name?: string
  /** MD5 digest of the password. */
  password: string
}

const noUser = { id: 0, name: '' }

/**
 * Creates a company with its administrator, an account book, a payment account and the default categories. Returns the
 * administrator.
 */
export function createCompany(db: Db, registration: Registration, now: string): sessions.Person {
  const { company_name, user_name, real_name = '', password } = registration
  const actor = { user: noUser, now }
  const { id } = new Book(db, 0, actor).save(company, { company_name, ...defaultSettings })
  const administrator = new Book(db, id, actor).save(user, {
    user_name,
    real_name,
    telephone: user_name,
    user_type: 1,
    is_date_today: 1,
  })
  sessions.setPassword(db, administrator.id, password)
  const person = sessions.personById(db, administrator.id, now)!
  const { id: book_id } = createBook(person.company, '默认账本')
  person.user = person.company.patch(user, administrator.id, { book_id })
  return person
}
