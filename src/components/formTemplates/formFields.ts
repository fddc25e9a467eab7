import { type FormAttachments, splitAttachments, uploadError } from '@/shared/attachments'
import type { Fields } from '@/common/serviceClient'

// The fields of forms that a company builds itself: approval forms and work reports. There are twelve types of fields.

type Code = number | string

/** A field of a form template, as it is stored. */
export interface FormField {
  field_id: Code
  field_name: string
  module_id: Code
  control_type: string
  /** Options of a `select` or `checkbox` field, separated by commas. */
  item_option: string
  is_required: Code
  date_type: Code
  /** Placeholder of the empty field. */
  comment: string
  is_enabled: Code
  sort_id: Code
  /** 1: the next save of the template deletes this field. */
  is_delete?: Code
  field_title: string
}
/** A field of a filled-in form, with its value as text. */
export type FilledField = FormField & { field_value: string }

/**
 * The types of fields. `tile` is the label in the panel that adds a field, `name` the name of the type in the template editor,
 * `title` the initial title of a new field.
 */
export const fieldTypes = [
  { type: 'single-text', tile: '文本', name: '单行文本', title: '单文本', icon: 'edit' },
  { type: 'textarea', tile: '多行文本', name: '多行文本', title: '多行文本', icon: 'notes-o' },
  { type: 'number', tile: '数字', name: '数字', title: '数字', icon: 'bar-chart-o' },
  { type: 'decimal', tile: '金额', name: '金额', title: '金额', icon: 'gold-coin-o' },
  { type: 'date', tile: '日期', name: '日期', title: '日期', icon: 'calendar-o' },
  { type: 'date-range', tile: '日期区间', name: '日期区间', title: '日期区间', icon: 'clock-o' },
  { type: 'select', tile: '单选', name: '单选', title: '单选', icon: 'passed' },
  { type: 'checkbox', tile: '多选', name: '多选', title: '多选', icon: 'todo-list-o' },
  { type: 'single-pic', tile: '单图', name: '单图', title: '单图', icon: 'photo-o' },
  { type: 'multi-pic', tile: '多图', name: '多图', title: '多图', icon: 'photograph' },
  { type: 'file', tile: '文件', name: '文件', title: '文件', icon: 'description-o' },
  { type: 'text-block', tile: '说明文字', name: '说明', title: '说明', icon: 'info-o' },
]
/** Returns the name of a type of field, for example 单行文本, or ''. */
export const fieldTypeName = (type: string) =>
  fieldTypes.find((fieldType) => fieldType.type === type)?.name ?? ''

/**
 * Returns a new field for a form template, with a default title. `control_type` is a type from `fieldTypes`, such as
 * 'select'.
 */
export const createFormField = (control_type: string): FormField => ({
  // The service assigns the first three when the template is saved. `module_id` is the template.
  field_id: 0,
  field_name: '',
  module_id: '',
  control_type,
  item_option: '', // choices, separated by commas
  is_required: 0,
  date_type: 0, // unused
  comment: '',
  is_enabled: 1,
  sort_id: 1,
  is_delete: 0,
  field_title: fieldTypes.find(({ type }) => type === control_type)?.title ?? '',
})

const pictureTypes = ['single-pic', 'multi-pic']
type FieldWithType = Pick<FormField, 'control_type'>
export const isPictureField = ({ control_type }: FieldWithType) => pictureTypes.includes(control_type)
export const isFileField = ({ control_type }: FieldWithType) => control_type === 'file'
export const hasOptions = ({ control_type }: FieldWithType) =>
  control_type === 'select' || control_type === 'checkbox'
export const fieldOptions = ({ item_option }: FormField) => item_option.split(',').filter(Boolean)

interface StoredFile {
  name: string
  size: Code
  url: string
}
/** Returns the files or pictures in the value of a filled-in field, or [] if there are none. */
export function parseFieldFiles({ field_value }: Pick<FilledField, 'field_value'>): StoredFile[] {
  try {
    const files = JSON.parse(field_value || '[]')
    return Array.isArray(files) ? files : []
  } catch {
    return []
  }
}

/** A field with the value that the user is entering. */
export interface FieldInput {
  field: FormField
  /** Value of all fields except date ranges, pictures and files. Options are separated by commas. */
  text: string
  /** First and last day of a date range. */
  start: string
  end: string
  attachments: FormAttachments
}

/** Returns the state of an empty input for a field. `<FormInputs>` shows a list of such inputs. */
export const createFieldInput = (field: FormField): FieldInput => ({
  field: { ...field, item_option: field.item_option ?? '' },
  text: '',
  start: '',
  end: '',
  attachments: splitAttachments(),
})

/** Puts the stored value of a field into its input, so that the user can change the value. */
export function loadStoredValue(input: FieldInput, stored: FilledField): void {
  const { control_type, field_value } = stored
  // Files of a field have no id: they are stored in its value.
  const storedFiles = () => parseFieldFiles(stored).map((file) => ({ ...file, attach_id: 0 }))
  if (isPictureField(stored)) input.attachments.pictures = storedFiles()
  else if (isFileField(stored))
    input.attachments.files = storedFiles().map((file) => ({ ...file, type: 'success', progress: 100 }))
  else if (control_type === 'date-range') {
    const [start = '', end = ''] = field_value.split('~')
    input.start = start
    input.end = end
  } else input.text = field_value
}

const toStoredFile = ({ name, size, url }: StoredFile) => ({ name, size, url })

function inputValue({ field, text, start, end, attachments }: FieldInput): string | StoredFile[] {
  if (field.control_type === 'text-block') return ''
  if (isPictureField(field)) return attachments.pictures.map(toStoredFile)
  if (isFileField(field)) return attachments.files.map(toStoredFile)
  return field.control_type === 'date-range' ? `${start}~${end}` : text
}

/** Returns an error message if a required field is empty or a file isn't uploaded yet. Otherwise returns ''. */
export function fieldInputsError(inputs: FieldInput[]): string {
  for (const input of inputs) {
    const { field, attachments } = input
    const value = inputValue(input)
    const isEmpty = field.control_type === 'date-range' ? value === '~' : !value.length
    if (field.is_required === 1 && field.control_type !== 'text-block' && isEmpty)
      return `${field.field_title}不能为空`
    const unfinished = uploadError(attachments)
    if (unfinished) return unfinished
  }
  return ''
}

const savedNames = [
  'field_id',
  'field_title',
  'field_name',
  'module_id',
  'control_type',
  'item_option',
  'is_required',
  'date_type',
  'comment',
  'is_enabled',
  'sort_id',
] as const

/**
 * Converts the inputs of a form to request fields. Each entry contains the definition of a field and the entered value
 * (`field_value`).
 */
export const toFilledFields = (inputs: FieldInput[]): Fields[] =>
  inputs.map((input) => ({
    ...Object.fromEntries(savedNames.map((name) => [name, input.field[name]])),
    field_value: inputValue(input),
  }))

const editableNames = [
  'field_title',
  'item_option',
  'is_required',
  'comment',
  'is_enabled',
  'sort_id',
] as const
/** Copies the changes from the page that edits a single field into the field of the template. */
export const applyFieldEdits = (field: FormField, edited: FormField) => {
  for (const name of editableNames) Object.assign(field, { [name]: edited[name] })
}

/**
 * Returns an error message if a field of a form template has no title, or a choice has no options. Otherwise returns ''.
 * Deleted fields are ignored.
 */
export function templateError(fields: FormField[]): string {
  for (const field of fields.filter(({ is_delete }) => is_delete !== 1)) {
    if (!field.field_title) return '控件项名称不能为空'
    if (hasOptions(field) && !field.item_option) return `${field.field_title}选项不能为空`
  }
  return ''
}
