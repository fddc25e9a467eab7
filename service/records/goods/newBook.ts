import { type Dataset, Book, accountBook, datasetOf } from '../../core'
import { account } from '../basics/accounts'
import { category } from '../basics/categories'
import { startTrade } from './start'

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

/** Adds an account book to a company, ready to work in. */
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
  const book = new Book(company.db, id, company.actor)
  startBook(book)
  return book
}

/** Gives a book what every one starts with; one that was cleared of some data only what belongs to that. */
export function startBook({ db, id, actor }: Book, lacks = (_: Dataset) => true): void {
  // Nobody has entered it, and it is no matter for the operation log.
  const book = new Book(db, id, { ...actor, user: { id: 0, name: '' } })
  for (const [category_type, names] of Object.entries(categories))
    if (lacks(datasetOf(category, category_type)!))
      names.forEach((name, index) =>
        book.save(category, {
          category_type,
          category_name: name.replace('*', ''),
          is_sys: name.endsWith('*') ? 1 : 0,
          sort_id: index + 1,
        }),
      )
  if (lacks('account')) book.save(account, { paytype_name: '现金', is_default: 1, sort_id: 1 })
  startTrade(book, lacks)
}
