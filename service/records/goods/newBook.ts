import { type Dataset, Book, accountBook, datasetOf } from '../../core'
import { account } from '../masterData/accounts'
import { category } from '../masterData/categories'
import { addInitialStockRecords } from './initialStockRecords'

/** Names of the categories in a new book, by type. Users can't rename or delete those with a *. */
const initialCategories: Record<string, string[]> = {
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

/**
 * Creates an account book with its settings and initial records, and returns the new book. `company` is the `Book` with the
 * company's own records.
 */
export function createBook(company: Book, book_name: string, remark = ''): Book {
  const { id } = company.save(accountBook, {
    book_name,
    remark,
    is_project_show: 1,
    is_department_show: 1,
    is_invoice_show: 1,
    is_sponsor_required: 1,
    // An employee who holds petty cash has already been paid for his expenses.
    is_petty_cash_offset: 1,
    // Shops that sell goods usually scan barcodes and want to be warned of low stock.
    is_product_barcode_show: 1,
    is_product_stock_forewarn_show: 1,
  })
  const book = new Book(company.db, id, company.actor)
  addInitialRecords(book)
  return book
}

/**
 * Adds the records with which every account book starts: categories, the cash account, a warehouse and units of measure.
 * With `isMissing(dataset)`, adds only the records of datasets for which it returns true.
 */
export function addInitialRecords({ db, id, actor }: Book, isMissing = (_: Dataset) => true): void {
  // These records have no creator, and don't appear in the operation log.
  const book = new Book(db, id, { ...actor, user: { id: 0, name: '' } })
  for (const [category_type, names] of Object.entries(initialCategories))
    if (isMissing(datasetOf(category, category_type)!))
      names.forEach((name, index) =>
        book.save(category, {
          category_type,
          category_name: name.replace('*', ''),
          is_sys: name.endsWith('*') ? 1 : 0,
          sort_id: index + 1,
        }),
      )
  if (isMissing('account')) book.save(account, { paytype_name: '现金', is_default: 1, sort_id: 1 })
  addInitialStockRecords(book, isMissing)
}
