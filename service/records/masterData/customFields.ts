import { type CustomFieldUsage, customFieldChannels } from '../../../src/shared/customFields'
import { type StoredRecord, int, defineKind, sortOrder, text } from '../../core'

const usages = Object.fromEntries(customFieldChannels.map(({ usage }) => [usage, int])) as Record<
  CustomFieldUsage,
  typeof int
>

/** Definition of a custom field. Records store its answer in `answers`, with the key `cf_` and its id. */
export const customField = defineKind(
  'attribute',
  {
    field_title: text,
    /** Channel in which it was created. The fields `show_in_…` determine where it is shown. */
    channel_id: int,
    /** 'select' or 'single-text'. */
    control_type: text,
    /** The options of a 'select', joined by commas. */
    item_option: text,
    is_required: int,
    is_showlist: int,
    sort_id: sortOrder,
    is_num: int,
    is_unique: int,
    ...usages,
  },
  {
    title: '自定义属性',
    dataset: false,
    required: { field_title: '请输入属性名称' },
    nameField: 'field_title',
    searchFields: ['field_title'],
  },
)
export type CustomField = StoredRecord<(typeof customField)['shape']>
