import { expect, test, vi } from 'vitest'

const openPage = vi.hoisted(() => vi.fn())
vi.mock('@/shell/pages', async (load) => ({ ...(await load<object>()), openPage }))
const { documentDetailRows, toLineRecord, documentRecordSections } = await import('./documentDetail')
const { detailSides } = await import('./detailSides')
const { sales, purchase } = detailSides

const line = {
  product_name: '花盆',
  spec: '红陶',
  unit: '个',
  quantity: 3,
  sale_price: 10,
  purchase_price: 6,
  tax_rate: 13,
  price_include_tax: 11.3,
  amount_include_tax: '33.90',
  refund_quantity: 0,
  remark: '',
}

test.each([
  [sales, {}, true, '花盆|规格: 红陶,税率:13%,单价(不含税):10|11.3 * 3 个,含税合计: 33.9'],
  [purchase, { spec: '' }, true, '花盆|规格: 无,税率:13%,单价(不含税):6|11.3 * 3 个,含税合计: 33.9 元'],
  [sales, { spec: '', tax_rate: '0' }, true, '花盆|11.3 * 3 个,含税合计: 33.9'],
  [
    sales,
    { refund_quantity: '2.50', remark: '易碎' },
    false,
    '花盆|规格: 红陶|数量: 3 个|退货:2.5|备注: 易碎',
  ],
])('a line of %o with %o shows only what the user can see', (side, changes, money, text) => {
  const { lines } = toLineRecord({ ...line, ...changes }, side, money)
  expect(lines.map((texts) => texts.join()).join('|')).toBe(text)
})

test('without the right to see amounts, a document shows only its debts', () => {
  const other = {
    id: 8,
    order_no: 'N',
    total_amount: '5.00',
    amount_balance: '5.00',
    payee_name: 'P',
    date: 'D',
  }
  const info = {
    amount: '1.00',
    amount_balance: '2.00',
    carriage: '3.00',
    refund_list: [other],
    payable_list: [{ ...other, amount: '2.00' }],
  }
  const told = (money: boolean) => {
    const { first, more } = documentDetailRows(info, purchase, 1, money)
    const facts = [...first, ...more].filter(([, value, when = value]) => when).map(([label]) => label)
    return [
      ...facts,
      ...documentRecordSections(info, purchase, 1, money).flatMap(({ records }) => records[0]?.lines ?? []),
    ].join()
  }
  expect(told(true)).toMatch(/已付金额,应付余额,备注,运费|已付金额,应付余额,运费/)
  expect(told(true)).toContain('订单金额: 5.00,应付余额: 5.00')
  expect(told(false)).not.toMatch(/已付金额|运费|订单金额/)
  expect(told(false)).toContain('应付金额: 2.00元')
  Object.assign(info, { contract_list: [other] })
  expect(told(true)).not.toMatch(/已付金额|应付余额,/)
})

test('linked records of a document can be opened', () => {
  const row = { id: 5 }
  const info = {
    receivable_list: [row],
    income_list: [row],
    prereceivable_list: [row],
    refund_list: [row],
    source_list: [row],
    contract_list: [row],
  }
  for (const { records } of documentRecordSections(info, sales, 1, true)) records[0]?.open?.()
  expect(openPage.mock.calls).toEqual([
    ['rapBillDetail', { id: 5, billType: 0 }],
    ['billDetail', { id: 5, bill_type: 0 }],
    ['advanceDetail', { prereceivableId: 5 }],
    ['erpSalesOrderDetail', { id: 5, op_type: 2 }],
    ['erpSalesOrderDetail', { id: 5, op_type: 1 }],
    ['agreementDetail', { contractId: 5, contract_type: 1 }],
  ])
})
