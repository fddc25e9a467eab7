import { expect, test } from 'vitest'
import { type CategoryPickerQuery, categoryResultFields } from './categoryResultFields'

const row = { category_id: 12, category_name: '租金', id: 90, have_child: 1 }
const cleared = { category_id2: 0, category_name2: '' }

test.each<[string, CategoryPickerQuery, object]>([
  [
    'a first level clears the second',
    { classifyType: '1', type_layer: '1' },
    { income_type_id: 12, income_type_name: '租金', parent_id: 90, have_child: 1, ...cleared },
  ],
  [
    'an expense category whose second level is stored in the third pair',
    { classifyType: '2', type_layer: '1', come_type: '0', second_index: '1' },
    {
      spend_type_id: 12,
      spend_type_name: '租金',
      parent_id: 90,
      have_child: 1,
      category_id3: 0,
      category_name3: '',
    },
  ],
  [
    'a page with separate fields for income and expense',
    { classifyType: '2', type_layer: '1', come_type: '1' },
    { spend_type_id: 12, spend_type_name: '租金', spend_parent_id: 90, spend_have_child: 1, ...cleared },
  ],
  ['an unknown come_type', { classifyType: '1', type_layer: '1', come_type: '2' }, {}],
  ['a second level', { classifyType: '1', type_layer: '2' }, { category_id2: 12, category_name2: '租金' }],
  [
    'a second level for the third pair',
    { classifyType: '2', type_layer: '2', second_type: '1' },
    { category_id3: 12, category_name3: '租金' },
  ],
  ['a handler', { classifyType: '4' }, { sponsor_id: 12, sponsor_name: '租金' }],
  ['a tag', { classifyType: '6' }, { customer_type: 12, customer_type_name: '租金' }],
  ['a group', { classifyType: '7' }, { category_id: 12, category_name: '租金' }],
  ['a receivable type', { classifyType: '8' }, { receivable_type_id: 12, receivable_type_name: '租金' }],
  ['a payable type', { classifyType: '9' }, { receivable_pay_type_id: 12, receivable_pay_type_name: '租金' }],
  ['a type that no page stores', { classifyType: '13' }, {}],
])('%s', (_, query, fields) => expect(categoryResultFields(row, query)).toEqual(fields))
