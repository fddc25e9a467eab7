import { type FormAttachments, splitAttachments, unfinishedUpload } from '@/shared/attachments'
import type { Fields } from '@/common/serviceClient'

// Forms that a company puts together from twelve types of question: approval forms and work reports.

type Code = number | string

/** One question, as services keep it. */
export interface FormField {
  field_id: Code
  field_name: string
  module_id: Code
  control_type: string
  /** The options of a choice, joined by commas. */
  item_option: string
  is_required: Code
  date_type: Code
  /** Shown as the hint of the empty answer. */
  comment: string
  is_enabled: Code
  sort_id: Code
  /** 1: a stored question that the next save of its template removes. */
  is_delete?: Code
  field_title: string
}
export type FilledField = FormField & { field_value: string }

/** The types, as the panel that adds one shows them: its tile, its name on the question's line, the title to begin with. */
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
export const typeName = (type: string) => fieldTypes.find((each) => each.type === type)?.name ?? ''

export const newField = (control_type: string): FormField => ({
  field_id: 0,
  field_name: '',
  module_id: '',
  control_type,
  item_option: '',
  is_required: 0,
  date_type: 0,
  comment: '',
  is_enabled: 1,
  sort_id: 1,
  is_delete: 0,
  field_title: fieldTypes.find(({ type }) => type === control_type)?.title ?? '',
})

const pictures = ['single-pic', 'multi-pic']
type Typed = Pick<FormField, 'control_type'>
export const holdsPictures = ({ control_type }: Typed) => pictures.includes(control_type)
export const holdsFiles = ({ control_type }: Typed) => control_type === 'file'
export const hasOptions = ({ control_type }: Typed) =>
  control_type === 'select' || control_type === 'checkbox'
export const optionsOf = ({ item_option }: FormField) => item_option.split(',').filter(Boolean)

interface StoredFile {
  name: string
  size: Code
  url: string
}
/** The files of an answer; none where it holds something else. */
export function filesOf({ field_value }: Pick<FilledField, 'field_value'>): StoredFile[] {
  try {
    const list = JSON.parse(field_value || '[]')
    return Array.isArray(list) ? list : []
  } catch {
    return []
  }
}

/** A question on the page that fills it in. */
export interface Entry {
  field: FormField
  text: string
  start: string
  end: string
  attached: FormAttachments
}

export const newEntry = (field: FormField): Entry => ({
  field: { ...field, item_option: field.item_option ?? '' },
  text: '',
  start: '',
  end: '',
  attached: splitAttachments(),
})

/** Takes a stored answer up again. */
export function fill(entry: Entry, stored: FilledField): void {
  const { control_type, field_value } = stored
  if (holdsPictures(stored))
    entry.attached.pictures = filesOf(stored).map((file) => ({ ...file, attach_id: 0 }))
  else if (holdsFiles(stored))
    entry.attached.files = filesOf(stored).map((file) => ({
      ...file,
      attach_id: 0,
      type: 'success',
      progress: 100,
    }))
  else if (control_type === 'date-range') [entry.start = '', entry.end = ''] = field_value.split('~')
  else entry.text = field_value
}

const stored = ({ name, size, url }: StoredFile) => ({ name, size, url })

function answer({ field, text, start, end, attached }: Entry): string | StoredFile[] {
  if (field.control_type === 'text-block') return ''
  if (holdsPictures(field)) return attached.pictures.map(stored)
  if (holdsFiles(field)) return attached.files.map(stored)
  return field.control_type === 'date-range' ? `${start}~${end}` : text
}

/** Why the form can't be saved yet: the first question that lacks its answer, or a file on its way. */
export function trouble(entries: Entry[]): string {
  for (const entry of entries) {
    const { field, attached } = entry
    const value = answer(entry)
    const isEmpty = field.control_type === 'date-range' ? value === '~' : !value.length
    if (field.is_required === 1 && field.control_type !== 'text-block' && isEmpty)
      return `${field.field_title}不能为空`
    const unfinished = unfinishedUpload(attached)
    if (unfinished) return unfinished
  }
  return ''
}

const kept = [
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

/** The form as it is saved. */
export const filled = (entries: Entry[]): Fields[] =>
  entries.map((entry) => ({
    ...Object.fromEntries(kept.map((name) => [name, entry.field[name]])),
    field_value: answer(entry),
  }))

const copied = ['field_title', 'item_option', 'is_required', 'comment', 'is_enabled', 'sort_id'] as const
/** What the editor of a question may change of it. */
export const takeBack = (field: FormField, edited: FormField) => {
  for (const name of copied) Object.assign(field, { [name]: edited[name] })
}

/** Why a template can't be saved: the first question without a title or options; those to be removed don't count. */
export function templateTrouble(fields: FormField[]): string {
  for (const field of fields.filter(({ is_delete }) => is_delete !== 1)) {
    if (!field.field_title) return '控件项名称不能为空'
    if (hasOptions(field) && !field.item_option) return `${field.field_title}选项不能为空`
  }
  return ''
}
