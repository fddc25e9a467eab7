import { type Usage, channels } from '../../../src/shared/customFields'
import { type Stored, code, kind, place, text } from '../../books'

const usages = Object.fromEntries(channels.map(({ usage }) => [usage, code])) as Record<Usage, typeof code>

/** A field of the company's own. Records keep its answer in `answers`, under `cf_` and its id. */
export const attribute = kind(
  'attribute',
  {
    field_title: text,
    /** Where it was made; its switches say where it shows. */
    channel_id: code,
    /** 'select' or 'single-text'. */
    control_type: text,
    /** The options of a 'select', joined by commas. */
    item_option: text,
    is_required: code,
    is_showlist: code,
    sort_id: place,
    is_num: code,
    is_unique: code,
    ...usages,
  },
  {
    title: '自定义属性',
    data: false,
    required: { field_title: '请输入属性名称' },
    called: 'field_title',
    search: ['field_title'],
  },
)
export type Attribute = Stored<(typeof attribute)['shape']>
