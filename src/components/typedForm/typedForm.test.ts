import { expect, test } from 'vitest'
import { type FilledField, fill, filled, newEntry, takeBack, templateTrouble, trouble } from './typedForm'

const question = (control_type: string, more: Partial<FilledField> = {}): FilledField => ({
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
])('an answer to %s comes back as it was stored', (type, field_value, saved) => {
  const field = question(type, { field_value })
  const entry = newEntry(field)
  expect(trouble([entry])).toBe(type === 'text-block' ? '' : `${type}不能为空`)
  fill(entry, field)
  expect(trouble([entry])).toBe('')
  expect(filled([entry])).toMatchObject([{ field_id: 1, control_type: type, field_value: saved }])
})

test('a picture on its way stops the save', () => {
  const entry = newEntry(question('single-pic'))
  entry.attached.pictures = [{ ...file, url: '', attach_id: 0 }]
  expect(trouble([entry])).toBe('第1张图片正在上传中,请稍等...')
})

test('a template needs titles and options; a removed question needs nothing', () => {
  const choice = question('select', { field_title: '类型' })
  expect(templateTrouble([question('date', { field_title: '' })])).toBe('控件项名称不能为空')
  expect(templateTrouble([choice])).toBe('类型选项不能为空')
  expect(templateTrouble([{ ...choice, is_delete: 1 }])).toBe('')
  takeBack(choice, question('date', { field_title: '种类', item_option: '甲' }))
  expect(choice).toMatchObject({ control_type: 'select', field_title: '种类', item_option: '甲' })
})
