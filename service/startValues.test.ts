import { expect, test } from 'vitest'
import { counterpartyStatuses } from '../src/shared/counterparties'
import { employeeStatuses } from '../src/shared/staff'
import { warehouseStatuses } from '../src/shared/stock'
import { rightsFor } from './core'
import { openShop } from './features/trade/shop.testing'
import { product, warehouse } from './records/goods/products'
import { category } from './records/masterData/categories'
import { counterparty } from './records/masterData/counterparties'
import { project } from './records/masterData/projects'
import { department, employee } from './records/masterData/staff'
import type { Reply } from './testing'

// Forms for new records start with values of others, such as those of a copied sale.

test('new records start without values that users could no longer choose', () => {
  const { ask, book, stock, sell, receive, line, pot, typed, paytype_id } = openShop({ sales_minus: 1 })
  const references = {
    payee_id: book.save(counterparty, { customer_name: '旧客' }).id,
    employee_id: book.save(employee, { real_name: '江晚' }).id,
    project_id: book.save(project, { project_name: '花房' }).id,
    warehouse_id: book.save(warehouse, { warehouse_name: '旧仓' }).id,
    channel_source_id: book.save(category, { category_type: 'channel_source', category_name: '展会' }).id,
  }
  const { payee_id, employee_id, project_id, warehouse_id, channel_source_id } = references
  const date = '2026-03-10'
  const salesId = sell(1, references)
  receive(salesId, 10)
  const terms = { contract_type: 1, status: 1, date, product_data: [line(1)] }
  const { id: contractId } = ask('ContractInvoiceService.SaveContract', { ...terms, ...references })
  const { id: incomeId } = ask('FinanceService.SaveIncome', {
    money: 5,
    income_date: date,
    category_id: typed('incometype'),
    paytype_id,
    payee_id,
    project_id,
    sponsor_id: employee_id,
  })
  ask('UserService.SaveUserSetting', { project_id })
  book.patch(product, pot, { payee_id })

  book.patch(counterparty, payee_id, { status: counterpartyStatuses.disabled })
  book.patch(employee, employee_id, { status: employeeStatuses.left })
  book.patch(project, project_id, { is_enabled: 0 })
  book.patch(warehouse, warehouse_id, { status: warehouseStatuses.stopped })
  book.remove(category, channel_source_id)

  const sale = (form?: object) => stock('GetSalesInfo', { salesId, ...form }).salesInfo
  const contract = (form?: object) =>
    ask('ContractInvoiceService.GetContractInfo', { contractId, ...form }).ContactInfo
  const bill = (form?: object) => ask('FinanceService.GetIncomeInfo', { incomeId, ...form }).IncomeInfo
  const kept = (values: Reply) =>
    [...Object.keys(references), 'sponsor_id'].filter((field) => Number(values[field]) > 0)
  expect({
    changedSale: kept(sale()),
    copiedSale: kept(sale({ copy: 1 })),
    returnedSale: kept(sale({ refund: 1 })),
    changedContract: kept(contract()),
    deliveredContract: kept(contract({ is_deliver: 1 })),
    changedBill: kept(bill()),
    copiedBill: kept(bill({ copy: 1 })),
    newBill: kept(ask('UserService.GetCompanyVipInfo').VipInfo),
    lastEmployee: kept(stock('GetLastPayeeEmployee', { payee_id, order_type: 1 })),
    supplier: kept(stock('SelectProduct', { keyword: '花盆' }).ProductList[0]),
  }).toEqual({
    changedSale: Object.keys(references),
    copiedSale: [],
    returnedSale: ['payee_id', 'employee_id', 'project_id'],
    changedContract: ['payee_id', 'employee_id', 'project_id', 'channel_source_id'],
    deliveredContract: ['payee_id', 'project_id'],
    changedBill: ['payee_id', 'project_id', 'sponsor_id'],
    copiedBill: [],
    newBill: [],
    lastEmployee: [],
    supplier: [],
  })
})

test('a return can keep a salesperson whom the user may not see', () => {
  const { ask, addUser, book, sell, receive, sale, line, head } = openShop()
  const [own, other] = ['零售部', '批发部'].map((department_name) =>
    book.save(department, { department_name }),
  )
  const { id: employee_id } = book.save(employee, { real_name: '江晚', department_id: other!.id })
  const salesId = sell(2, { employee_id })
  receive(salesId, 20)
  const clerk = addUser(rightsFor(['stock_sale_refund_list'], ['add']))
  ask('UserService.SaveUser_Step5', { id: clerk.id, department_data: [{ data_id: own!.id, data_name: '' }] })
  const returned = { ...head, op_type: 2, employee_id, product_data: [line(1)] }
  const save = (relation_id: number) =>
    clerk.ask('StockService.SaveSales', { ...returned, relation_id }).id as number
  expect(() => save(0)).toThrow('所选员工不存在或已被删除')
  expect(sale(save(salesId))).toMatchObject({ employee_name: '江晚' })
})
