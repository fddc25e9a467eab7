import { categoryTypes } from '../../../src/shared/categoryTypes'
import { type Stored, code, kind, place, text } from '../../books'

/** An entry of one of a book's typed lists: bill categories, handlers, tags, shareholders … */
export const category = kind(
  'category',
  {
    /** 'incometype', 'expendituretype', 'sponsor' … */
    category_type: text,
    category_name: text,
    /** What a second-level category names as its parent: not the id that bills keep. */
    branch_id: code,
    parent_id: code,
    sort_id: place,
    /** 1 shown, 2 hidden. */
    status: { ...code, empty: 1 },
    is_sys: code,
  },
  {
    title: '分类',
    data: {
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
    called: 'category_name',
    alike: ['category_type', 'parent_id'],
    search: ['category_name'],
    derive: ({ branch_id }, book) => ({ branch_id: branch_id || book.nextId() }),
  },
)
export type Category = Stored<(typeof category)['shape']>

/** A short label that bills carry besides their category; they keep its title. */
export const tag = kind(
  'tag',
  { title: text, sort_id: place },
  { title: '标签', data: 'list', required: { title: '名称不能为空' } },
)
