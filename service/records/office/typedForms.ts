import {
  type StoredRecord,
  type Values,
  int,
  rowsWithIds,
  parseList,
  sortOrder,
  refuse,
  text,
} from '../../core'

// Forms that a company puts together from typed questions: approval forms and work reports.

/** One typed question of a template. */
export const formField = {
  field_title: text,
  /** One of twelve, from 'single-text' to 'file'. */
  control_type: text,
  /** The options of a choice, joined by commas. */
  item_option: text,
  is_required: int,
  date_type: int,
  comment: text,
  /** 0: nobody is asked it any more. */
  is_enabled: { ...int, default: 1 },
  sort_id: sortOrder,
}

/** What every template of such a form has. `status`: 1 in use, any other is paused. */
export const template = {
  module_name: text,
  icon: text,
  status: int,
  sort_id: sortOrder,
  field_list: rowsWithIds(formField),
}
export type Template = Pick<StoredRecord<typeof template>, 'id' | 'field_list'>

/** Its questions as pages know them. */
export const asked = ({ id: module_id, field_list }: Template) =>
  field_list.map(({ id, ...rest }) => ({ field_id: id, field_name: `field_${id}`, module_id, ...rest }))

/** The same in the order that they are given on the form. */
export const inOrder = (template: Template) => asked(template).toSorted((a, b) => a.sort_id - b.sort_id)

/** Those that somebody answers who fills the form in. */
export const toAnswer = (template: Template) => inOrder(template).filter(({ is_enabled }) => is_enabled === 1)

/** The questions that the save of a template brings, without those that it is to lose. */
export function questions(field_list: string | undefined): Template['field_list'] | undefined {
  if (field_list === undefined) return
  const kept = parseList(field_list, 'field_list').filter(({ is_delete }) => Number(is_delete) !== 1)
  if (kept.some(({ field_title }) => !field_title)) refuse('控件项名称不能为空')
  return kept.map((field) => ({ ...field, id: field.field_id }))
}

/** A question of a template that comes with the app. */
export const question = (
  id: number,
  field_title: string,
  control_type: string,
  more: Partial<Values<typeof formField>> = {},
) => ({
  id,
  field_title,
  control_type,
  item_option: '',
  is_required: 1,
  date_type: 0,
  comment: '',
  is_enabled: 1,
  sort_id: id % 100,
  ...more,
})
