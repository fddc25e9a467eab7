import { Book, type Db, accountBook, company, sessions, user } from '../../books'
import { account } from '../../records/basics/accounts'
import { category } from '../../records/basics/categories'
import { startTrade } from '../../records/goods/start'

/** What every new book starts with, by type; the fixed ones (*) can be neither renamed nor deleted. */
const categories: Record<string, string[]> = {
  incometype: ['销售收入*', '服务收入', '利息收入', '收回应收款*', '股东投资*', '销售出货*', '其他收入'],
  expendituretype: [
    '采购支出*',
    '工资',
    '房租水电',
    '办公费',
    '差旅费',
    '业务招待费',
    '偿还应付款*',
    '股东分红*',
    '采购进货*',
    '其他支出',
  ],
  sponsor: ['公司'],
  tasktype: ['日常提醒', '付款提醒'],
  customertype: ['客户*', '供应商*'],
  customergroup: ['普通', '重点'],
  receivabletype: ['货款', '服务费', '其他应收'],
  payabletype: ['货款', '费用', '其他应付'],
  assettype: ['办公设备', '家具', '车辆'],
  shareholder: [],
  beneficiary: [],
  channel_source: ['门店', '网络', '转介绍'],
  servicetype: ['安装', '维修'],
  commissiontype: ['销售提成'],
  invoicetype: ['增值税专用发票', '增值税普通发票'],
}

const options = {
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
  /** The administrator's login name and name, and the MD5 digest of the password. */
  user_name: string
  real_name?: string
  password: string
}

const nobody = { id: 0, name: '' }

/** A company that is ready to work: its administrator, a book, an account and the usual categories. */
export function createCompany(db: Db, registration: Registration, now: string): sessions.Person {
  const { company_name, user_name, real_name = '', password } = registration
  const actor = { user: nobody, now }
  const { id } = new Book(db, 0, actor).save(company, { company_name, ...options })
  const administrator = new Book(db, id, actor).save(user, {
    user_name,
    real_name,
    telephone: user_name,
    user_type: 1,
    is_date_today: 1,
  })
  sessions.setPassword(db, administrator.id, password)
  const person = sessions.personById(db, administrator.id, now)!
  const book = createBook(person.company, '默认账本')
  const sponsor_id = book.first(category, { category_type: 'sponsor' })!.id
  person.user = person.company.patch(user, administrator.id, { book_id: book.id, sponsor_id })
  return person
}

export function createBook(company: Book, book_name: string, remark = ''): Book {
  const { id } = company.save(accountBook, {
    book_name,
    remark,
    is_project_show: 1,
    is_department_show: 1,
    is_invoice_show: 1,
    is_sponsor_required: 1,
    // Goods are sold by a scan, and run out: whoever enters them says how they are known, and when to buy more.
    is_product_barcode_show: 1,
    is_product_stock_forewarn_show: 1,
  })
  // What it starts with was entered by nobody, and is no matter for the operation log.
  const book = new Book(company.db, id, { ...company.actor, user: nobody })
  for (const [category_type, names] of Object.entries(categories))
    names.forEach((name, index) =>
      book.save(category, {
        category_type,
        category_name: name.replace('*', ''),
        is_sys: name.endsWith('*') ? 1 : 0,
        branch_id: book.nextId(),
        sort_id: index + 1,
        status: 1,
      }),
    )
  book.save(account, { paytype_name: '现金', is_default: 1, sort_id: 1 })
  startTrade(book)
  return new Book(company.db, id, company.actor)
}
