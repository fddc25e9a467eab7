import { expect, test } from 'vitest'
import {
  type FilledField,
  applyFieldEdits,
  createFieldInput,
  fieldInputsError,
  loadStoredValue,
  templateError,
  toFilledFields,
} from './formFields'

const createField = (control_type: string, more: Partial<FilledField> = {}): FilledField => ({
  field_id: 1,
  field_name: 'f',
  module_id: 9,
  control_type,
  item_option: '',
  is_required: 1,
  date_type: 0,
  comment: '',
  is_enabled: 1,
  sort_id: 1,
  field_title: control_type,
  field_value: '',
  ...more,
})
const file = { name: 'a,b.png', size: 3, url: '/files/a.png' }

test.each([
  ['single-text', '好', '好'],
  ['checkbox', '甲,乙', '甲,乙'],
  ['date-range', '2026-03-01~', '2026-03-01~'],
  ['text-block', '旧', ''],
  ['multi-pic', JSON.stringify([file]), [file]],
  ['file', JSON.stringify([file, file]), [file, file]],
])('a value of type %s is saved as it was stored', (type, field_value, saved) => {
  const field = createField(type, { field_value })
  const input = createFieldInput(field)
  expect(fieldInputsError([input])).toBe(type === 'text-block' ? '' : `${type}不能为空`)
  loadStoredValue(input, field)
  expect(fieldInputsError([input])).toBe('')
  expect(toFilledFields([input])).toMatchObject([{ field_id: 1, control_type: type, field_value: saved }])
})

test("a form can't be saved during an upload", () => {
  const input = createFieldInput(createField('single-pic'))
  input.attachments.pictures = [{ ...file, url: '', attach_id: 0 }]
  expect(fieldInputsError([input])).toBe('第1张图片正在上传中,请稍等...')
})

test('a template needs titles and options, except for deleted fields', () => {
  const select = createField('select', { field_title: '类型' })
  expect(templateError([createField('date', { field_title: '' })])).toBe('控件项名称不能为空')
  expect(templateError([select])).toBe('类型选项不能为空')
  expect(templateError([{ ...select, is_delete: 1 }])).toBe('')
  applyFieldEdits(select, createField('date', { field_title: '种类', item_option: '甲' }))
  expect(select).toMatchObject({ control_type: 'select', field_title: '种类', item_option: '甲' })
})
