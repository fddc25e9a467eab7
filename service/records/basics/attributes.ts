import { type CustomFieldUsage, customFieldChannels } from '../../../src/shared/customFields'
import { type StoredRecord, int, defineKind, sortOrder, text } from '../../core'

const usages = Object.fromEntries(customFieldChannels.map(({ usage }) => [usage, int])) as Record<
  CustomFieldUsage,
  typeof int
>

/** A field of the company's own. Records keep its answer in `answers`, under `cf_` and its id. */
export const attribute = defineKind(
  'attribute',
  {
    field_title: text,
    /** Where it was made; its switches say where it shows. */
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
export type Attribute = StoredRecord<(typeof attribute)['shape']>
