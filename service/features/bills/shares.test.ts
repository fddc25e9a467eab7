import { expect, test } from 'vitest'
import { rightsFor } from '../../core'
import { openShop } from '../trade/shop.testing'

test('a shared link shows what others may see of each kind of record', () => {
  const { ask, payee_id, paytype_id, head, line, typed, sell, receive, sale, buy } = openShop()
  const remarks = { remark: '成本太高', remark_print: '请放门口' }
  const open = (share_type: number, data_id: number) => {
    const { share_key } = ask('UserService.CreateShare', { share_type, data_id })
    // The page has no session.
    return ask('UserService.GetSharedRecord', { share_key, userId: '', encryptKey: '', book_id: '' })
      .SharedInfo
  }
  const sold = sell(40, { ...remarks, carriage: 30, discount_amount: 5.5 })
  receive(sold, 400)
  const { order_no, receivable_list } = sale(sold)
  const waived = { cancellation_ids: receivable_list[0].id, cancellation_amount: 0.5 }
  ask('FinanceService.SaveAccountBad', { bad_type: 1, payee_id, amount: 0.5, date: head.date, ...waived })
  expect(open(4, sold)).toEqual({
    company_name: expect.stringMatching(/./),
    title: '销售出货单',
    total_amount: '424.50',
    rows: [
      ['单号', order_no],
      ['日期', '2026-03-10'],
      ['来往单位', '拾光'],
      ['子单位', ''],
      ['备注', '请放门口'],
    ],
    product_list: [{ product_name: '花盆', spec: '', quantity: '40 个', price: '10', amount: '400.00' }],
    sums: [
      ['运费', '30.00'],
      ['优惠金额', '-5.50'],
      ['合计', '424.50'],
      ['已收金额', '400.00'],
      ['冲抵金额', ''],
      ['减免金额', '0.50'],
      ['应收余额', '24.00'],
    ],
  })

  const bill = { money: 9, detail: '快递', income_date: '2026-03-02', paytype_id, payee_id }
  const contract = { ...head, ...remarks, product_data: [line(3, { tax_rate: 13 })], status: 1 }
  const sign = (contract_type: number) =>
    ask('ContractInvoiceService.SaveContract', { ...contract, contract_type }).id
  const cases: [share_type: number, id: number, title: string, total_amount: string][] = [
    [
      1,
      ask('FinanceService.SaveIncome', { ...bill, category_id: typed('incometype') }).id,
      '收入账单',
      '9.00',
    ],
    [
      2,
      ask('FinanceService.SaveExpenditure', { ...bill, expenditure_date: '2026-03-02' }).id,
      '支出账单',
      '9.00',
    ],
    [3, sign(1), '销售合同', '33.90'],
    [3, sign(2), '采购合同', '33.90'],
    [4, sell(2, { order_status: 0 }), '报价单', '20.00'],
    [4, sell(2, { op_type: 2 }), '销售退货单', '20.00'],
    [5, buy(2), '采购进货单', '14.00'],
  ]
  for (const [share_type, id, title, total_amount] of cases) {
    const shown = open(share_type, id)
    expect(shown).toMatchObject({ title, total_amount })
    expect(JSON.stringify(shown)).not.toContain(remarks.remark)
  }
})

test('a shared link stops working when it is reset or its record is deleted', () => {
  const { ask, sell, addUser } = openShop()
  const shared = { share_type: 4, data_id: sell(1) }
  const share = () => ask('UserService.CreateShare', shared).share_key
  const open = (share_key: string) => ask('UserService.GetSharedRecord', { share_key })
  const first = share()
  open(first)
  ask('UserService.ResetShare', shared)
  for (const key of [first, '', undefined]) expect(() => open(key)).toThrow('链接已失效')
  const second = share()
  open(second)
  ask('StockService.DeleteSales', { salesId: shared.data_id })
  expect(() => open(second)).toThrow('该单据已被对方删除')

  // Users who may not see amounts can't create links, which show them.
  const clerk = addUser(rightsFor(['stock_sale_list'], ['show', 'view']))
  expect(() => clerk.ask('UserService.CreateShare', { ...shared, data_id: sell(1) })).toThrow('暂无该权限')
})
