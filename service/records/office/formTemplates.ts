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

// Templates of forms that a company builds from typed fields: approval forms and work reports.

/** A field of a form template. */
export const formField = {
  field_title: text,
  /** One of twelve types, from 'single-text' to 'file'. */
  control_type: text,
  /** The options to choose from, separated by commas. */
  item_option: text,
  is_required: int,
  date_type: int,
  comment: text,
  /** 0: the field is no longer shown in new forms. */
  is_enabled: { ...int, default: 1 },
  sort_id: sortOrder,
}

/** Fields that all form templates have. All values of `status` other than `templateStatuses.inUse` mean that it is paused. */
export const formTemplate = {
  module_name: text,
  icon: text,
  status: int,
  sort_id: sortOrder,
  field_list: rowsWithIds(formField),
}
export type FormTemplate = Pick<StoredRecord<typeof formTemplate>, 'id' | 'field_list'>

/**
 * Returns the fields of a template as replies contain them: `id` becomes `field_id`, and `field_name` and `module_id` are
 * added.
 */
export const toFieldReplies = ({ id: module_id, field_list }: FormTemplate) =>
  field_list.map(({ id, ...rest }) => ({ field_id: id, field_name: `field_${id}`, module_id, ...rest }))

/** Returns the fields of a template as replies contain them, in the order of the form. */
export const sortedFieldReplies = (template: FormTemplate) =>
  toFieldReplies(template).toSorted((a, b) => a.sort_id - b.sort_id)

/** Returns the fields that users have to fill in, in the order of the form. Disabled fields are left out. */
export const enabledFieldReplies = (template: FormTemplate) =>
  sortedFieldReplies(template).filter(({ is_enabled }) => is_enabled === 1)

/**
 * Parses the fields of a form template from the JSON text `field_list` of a request. Fields with `is_delete` 1 are left out.
 * Refuses a field without a title. Returns undefined if the request has no `field_list`; the stored fields then stay.
 */
export function parseTemplateFields(field_list: string | undefined): FormTemplate['field_list'] | undefined {
  if (field_list === undefined) return
  const fields = parseList(field_list, 'field_list').filter(({ is_delete }) => Number(is_delete) !== 1)
  if (fields.some(({ field_title }) => !field_title)) refuse('控件项名称不能为空')
  return fields.map((field) => ({ ...field, id: field.field_id }))
}

/**
 * Builds a field for the form templates that come with the app. `control_type` is the type of input, such as 'single-text'.
 * The last two digits of `id` are the position in the form. The field is required, unless `options` sets `is_required` to 0.
 */
export const builtInField = (
  id: number,
  field_title: string,
  control_type: string,
  options: Partial<Values<typeof formField>> = {},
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
  ...options,
})
