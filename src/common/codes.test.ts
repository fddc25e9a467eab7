import { expect, test } from 'vitest'
import { withCodes } from './codes'

test('codes, switches and ids are numbers, whatever a service sends; what people have typed stays text', () => {
  const reply = {
    id: '12',
    is_recyclebin: '1',
    category_id2: '-2',
    relation_type: 'income',
    delete: '1',
    user_select_data_mode_income: '2',
    action_list: { edit: '1', stock_in: '0' },
    lines: [{ status: '0', audit_in_order: '1', paytype_id: '' }],
    customer_name: '007',
    remark: '1',
    money: '12',
    mobile: '13800000000',
    tax_number_id: '00123',
  }
  expect(JSON.parse(JSON.stringify(reply), withCodes)).toEqual({
    ...reply,
    id: 12,
    is_recyclebin: 1,
    category_id2: -2,
    delete: 1,
    user_select_data_mode_income: 2,
    action_list: { edit: 1, stock_in: 0 },
    lines: [{ status: 0, audit_in_order: 1, paytype_id: '' }],
  })
})

test('an empty text or list is one, also where a service sends nothing in its place', () => {
  const none = { employee_id: null, total_amount: null, TotalMoney: null, other_income: null }
  const reply = { CustomerList: null, lines: [{ attach_list: null, remark: null, ...none }] }
  expect(JSON.parse(JSON.stringify(reply), withCodes)).toEqual({
    CustomerList: [],
    lines: [{ attach_list: [], remark: '', ...none }],
  })
})
