import { categoryTypes, categoryStatuses } from '../../../src/shared/categoryTypes'
import { type StoredRecord, int, defineKind, sortOrder, text } from '../../core'

/** An entry of one of a book's lists, by type: bill categories, handlers, customer groups, shareholders … */
export const category = defineKind(
  'category',
  {
    /** 'incometype', 'expendituretype', 'sponsor' … */
    category_type: text,
    category_name: text,
    /** Id that its second-level categories have as `parent_id`. Bills reference a category by its record id instead. */
    branch_id: int,
    parent_id: int,
    sort_id: sortOrder,
    status: { ...int, default: categoryStatuses.shown },
    is_sys: int,
  },
  {
    title: '分类',
    dataset: {
      incometype: 'heading',
      expendituretype: 'heading',
      receivabletype: 'heading',
      payabletype: 'heading',
      sponsor: 'heading',
      customertype: 'counterparty',
      customergroup: 'counterparty',
      producttype: 'product',
      servicetype: 'product',
      other: 'list',
    },
    type: 'category_type',
    types: [...Object.values(categoryTypes).map(({ type }) => type), 'producttype', 'servicetype'],
    required: { category_name: '名称不能为空' },
    nameField: 'category_name',
    isActive: ({ status }) => status !== categoryStatuses.hidden,
    matchFields: ['category_type', 'parent_id'],
    searchFields: ['category_name'],
    deriveFields: ({ branch_id }, book) => ({ branch_id: branch_id || book.nextId() }),
  },
)
export type Category = StoredRecord<(typeof category)['shape']>

/** A label for bills, in addition to their category. Bills store its title, not its id. */
export const tag = defineKind(
  'tag',
  { title: text, sort_id: sortOrder },
  { title: '标签', dataset: 'list', required: { title: '名称不能为空' } },
)
