import { userTypes, rightsModes } from '../../../src/shared/users'
import {
  onOffSettings,
  costTypes,
  dateSortFields,
  orderModes,
  productSortFields,
  sortDirections,
} from '../../../src/shared/settings'
import { contractAmountTypes } from '../../../src/shared/documents'
import { productTypes } from '../../../src/shared/comeTypes'
import { profitModes } from '../../../src/shared/profit'
import { Book, companiesBookId, type Db, company, sessions, user } from '../../core'
import { createBook } from '../../records/goods/newBook'

const defaultSettings = {
  order_mode: orderModes.allFields,
  inventory_in_out: onOffSettings.off,
  sales_minus: onOffSettings.on,
  select_product_repeat: onOffSettings.on,
  purchased_sync_price: onOffSettings.on,
  product_sort_field: productSortFields.name,
  product_sort_type: sortDirections.ascending,
  profit_include_tax: onOffSettings.on,
  sales_order_cost_type: costTypes.latestPurchase,
  outbound_order_cost_type: costTypes.latestPurchase,
  minus_stock_is_stat: onOffSettings.on,
  sales_inventory_mode: onOffSettings.on,
  purchase_inventory_mode: onOffSettings.on,
  select_product_show_zero: onOffSettings.on,
  sale_get_last_price: onOffSettings.on,
  product_selector_default_type: productTypes.goods,
  user_manage_mode: rightsModes.perUser,
  profit_statistics_mode: profitModes.accrual,
  amount_thounsand_symbol: 1,
  is_sponsor_include_employee: 1,
  sales_contract_amount_type: contractAmountTypes.calculated,
  purchase_contract_amount_type: contractAmountTypes.calculated,
  receivable_payable_sort_field: dateSortFields.entryTime,
  receivable_payable_sort_type: sortDirections.ascending,
  receivable_payable_cancellation_sort_field: dateSortFields.date,
  receivable_payable_cancellation_sort_type: sortDirections.ascending,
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
  const companies = new Book(db, companiesBookId, actor)
  const { id: companyId } = companies.save(company, { company_name, ...defaultSettings })
  const administrator = new Book(db, companyId, actor).save(user, {
    user_name,
    real_name,
    telephone: user_name,
    user_type: userTypes.administrator,
    is_date_today: 1,
  })
  sessions.setPassword(db, administrator.id, password)
  // The administrator creates the first account book, and it is selected when he signs in.
  const person = sessions.personById(db, administrator.id, now)!
  const { id: book_id } = createBook(person.company, '默认账本')
  return { ...person, user: person.company.patch(user, administrator.id, { book_id }) }
}
