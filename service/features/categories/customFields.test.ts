import { expect, test } from 'vitest'
import {
  formatCustomFieldSums,
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import { FinanceService } from './customFields'
import type { Actions, Context } from '../../actions'
import { Book, type RequestFields, openDatabase } from '../../core'
import { income } from '../../records/money/bills'

const actions: Actions = FinanceService

function open() {
  const actor = { user: { id: 1, name: '林青' }, now: '2026-03-18 09:00:00' }
  const db = openDatabase()
  const [book, company] = [new Book(db, 7, actor), new Book(db, 3, actor)]
  const context = { book, company, user: { user_type: 1 }, hasRight: () => true } as unknown as Context
  const ask = (action: string, fields: RequestFields, more = {}): any =>
    actions[action]!(fields, { ...context, ...more })
  const add = (field_title: string, more: RequestFields = {}) => {
    ask('SaveAttribute', { field_title, control_type: 'single-text', sort_id: '', ...more })
    return `cf_${ask('GetAttributeList', {}).AttributeList.at(-1).id}`
  }
  const titles = (fields: RequestFields) =>
    ask('GetAttributeForm', fields).AttributeForm.map((item: any) => item.field_title)
  return { book, ask, add, titles }
}

test('a form contains the custom fields that are enabled for its channel or were created there', () => {
  const { ask, add, titles } = open()
  const batch = add('批次', { channel_id: '1' })
  add('送货人', { channel_id: '1', show_in_sales: '1', show_in_income: '0' })
  add('事由', { channel_id: '2' })
  add('编号', { channel_id: '0' })
  add('首位', { channel_id: '1', sort_id: '1' })

  expect(titles({ channel_id: '1' })).toEqual(['首位', '批次'])
  expect(titles({ channel_id: '6' })).toEqual(['送货人'])
  // Expense claims use the custom fields of expense bills.
  expect(titles({ channel_id: '5' })).toEqual(['事由'])
  expect(titles({ channel_id: '1', channel_id2: '20' })).toEqual(['首位', '批次'])

  ask('SaveAttribute', { field_id: batch.slice(3), show_in_income: '0' })
  expect(titles({ channel_id: '1' })).toEqual(['首位'])
})

test('a record stores and returns its answers', () => {
  const { book, ask, add } = open()
  const colour = add('颜色', {
    channel_id: '1',
    control_type: 'select',
    item_option: '红,蓝',
    is_showlist: '1',
  })
  const batch = add('批次', { channel_id: '1' })
  const bill = book.save(income, { date: '2026-03-18', [colour]: '红', [batch]: '<7>' } as object)
  book.save(income, { [colour]: '' } as object, bill.id)

  const { AttributeForm } = ask('GetAttributeForm', { channel_id: '1', data_id: `${bill.id}` })
  expect(AttributeForm).toMatchObject([
    { field_name: colour, field_value: '', item_option_array: [{ label: '红' }, { label: '蓝' }] },
    { field_name: batch, field_value: '<7>' },
  ])
  const seenBy = (hasRight: (right: string) => boolean) =>
    ask('GetAttributeForm', { data_id: `${bill.id}`, channel_id: '1' }, { hasRight }).AttributeForm[1]
      .field_value
  const changesAdvances = (right: string) => right === 'prereceivable_list.edit'
  expect([seenBy(() => false), seenBy(changesAdvances)]).toEqual(['', ''])
  book.patch(income, bill.id, { advance_type: 1 }) // bills paid from an advance can be edited in the list of advances, too
  expect(seenBy(changesAdvances)).toBe('<7>')
  expect(createCustomFieldFormatter(book)({ answers: { [colour]: '<b>红</b>', [batch]: '' } })).toEqual({
    attribute: '颜色:＜b>红＜/b>',
    attribute_list: [{ field_title: '颜色', field_value: '<b>红</b>' }],
  })
})

test('a custom field with answers can be switched off but not deleted, and records keep its answers', () => {
  const { book, ask, add, titles } = open()
  const number = add('合同号', { channel_id: '1' })
  const { id } = book.save(income, { date: '2026-03-18', [number]: 'A1' } as object)
  const field_id = number.slice(3)
  const remove = () => ask('DeleteAttribute', { field_id })
  expect(remove).toThrow('该属性已有填写内容,不能删除。如不再使用,可以取消其使用模块。')

  ask('SaveAttribute', { field_id, show_in_income: '0' })
  expect(titles({ channel_id: '1' })).toEqual([])
  const changed = book.save(income, { money: 5 }, id)
  expect(createCustomFieldFormatter(book)(changed).attribute_list).toEqual([
    { field_title: '合同号', field_value: 'A1' },
  ])

  book.save(income, { [number]: '' } as object, id)
  remove()
  expect(ask('GetAttributeList', {}).AttributeList).toEqual([])
})

test('rejects a second record with the same unique answer', () => {
  const { book, ask, add } = open()
  const number = add('合同号', { channel_id: '1', is_unique: '1' })
  const save = (value: string, id = 0) =>
    requireUniqueCustomFields(
      book,
      income,
      book.save(income, { date: '2026-03-18', [number]: value } as object, id),
    )
  const { id } = book.save(income, { date: '2026-03-18', [number]: 'A1' } as object)

  save('')
  save('')
  save('A1', id)
  expect(() => save('A1')).toThrow('合同号不能重复')
  ask('SaveAttribute', { field_id: number.slice(3), control_type: 'select', item_option: 'A1' })
  save('A1')
})

test('sums the numeric answers of a list', () => {
  const { book, add } = open()
  const count = add('件数', { is_num: '1' })
  add('重量', { is_num: '1' })
  const save = (value: string, date: string) => book.save(income, { date, [count]: value } as object)
  save('2', '2026-03-17')
  save('1.5', '2026-03-18')
  save('', '2026-03-18')
  expect(formatCustomFieldSums(book, income, {})).toBe('件数合计:3.5')
  expect(formatCustomFieldSums(book, income, { where: { date: '2026-03-17' } })).toBe('件数合计:2')
})
