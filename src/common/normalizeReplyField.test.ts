import { expect, test } from 'vitest'
import { normalizeReplyField } from './normalizeReplyField'

test('converts codes, switches and ids to numbers, but not texts that users have entered', () => {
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
  expect(JSON.parse(JSON.stringify(reply), normalizeReplyField)).toEqual({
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

test('converts null to an empty text or list, but keeps missing amounts null', () => {
  const none = { employee_id: null, total_amount: null, TotalMoney: null, other_income: null }
  const reply = { CustomerList: null, lines: [{ attach_list: null, remark: null, ...none }] }
  expect(JSON.parse(JSON.stringify(reply), normalizeReplyField)).toEqual({
    CustomerList: [],
    lines: [{ attach_list: [], remark: '', ...none }],
  })
})
