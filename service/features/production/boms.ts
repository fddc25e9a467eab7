import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import { type RequestFields, parseList, pickFields, refuse, round, parsePage } from '../../core'
import { withBelow } from '../../records/goods/categoryTree'
import { unitOf } from '../../records/goods/goodsLines'
import { sorts, usualOrder } from '../../records/goods/productLists'
import { type Product, product } from '../../records/goods/products'
import {
  bomMaterial,
  bomProcess,
  charging,
  countParts,
  inOrder,
  procedure,
  process,
  shownProcedure,
} from '../../records/making/boms'
import { pictured, readable } from './shownLines'

/** Whoever may plan a task reads what products are made of, and the library. */
const planners = ['production_task.add', 'production_task.edit'] as const

const head = ({ id, product_name, spec, unit, category_name, revision }: Product) => ({
  id,
  revision,
  product_name,
  spec,
  unit,
  category_name,
})

/** 1: those that have parts of a kind, 2: those that have none. */
const owning = (asked: string | undefined) => (asked === '1' ? true : asked === '2' ? false : undefined)

function products(fields: RequestFields, context: Context) {
  const { book } = context
  const { rows, count } = book.list(product, {
    where: {
      product_type: sorts[1],
      is_recycle_bin: 0,
      category_id: withBelow(book, fields.category_id),
    },
    hasOwned: { bomMaterial: owning(fields.is_set_material), bomProcess: owning(fields.is_set_process) },
    keyword: fields.keyword,
    order: usualOrder(context),
    page: fields,
  })
  const ids = rows.map(({ id }) => id)
  const [materials, processes] = [countParts(book, 'bomMaterial', ids), countParts(book, 'bomProcess', ids)]
  const picture = pictured(context)
  return {
    ProductList: rows.map((each) => ({
      ...head(each),
      product_img: picture({ product_id: each.id }).product_img,
      material_count: materials(each.id),
      process_count: processes(each.id),
    })),
    RecordCount: count,
  }
}

/** How many pieces of a product are planned in one of its units. */
function holds({ book }: Context, id: string, unit = ''): number {
  const found = book.get(product, id)
  return unitOf(found, unit)?.ratio ?? 1
}

/** What so many of a product take, in one of its units: a bill of materials is for a single piece. */
function materialsOf(context: Context, id: string, unit: string | undefined, count: number) {
  const times = holds(context, id, unit) * count
  return context.book
    .all(bomMaterial, { where: { bom_product_id: id }, order: 'id' })
    .map(pictured(context))
    .map((line) => {
      if (times === 1) return line
      const quantity = round(line.quantity * times, 6)
      return { ...line, quantity, amount: round(line.purchase_price * quantity, 8) }
    })
}

function library(fields: RequestFields, { book }: Context) {
  const { rows, count } = book.list(process, {
    keyword: fields.keyword,
    order: 'execution_order',
    page: fields,
  })
  return { ProcessList: rows.map(shownProcedure), RecordCount: count }
}

export const ProductionService = {
  get_bom_product_list: actionWithRight('production_bom.show', products),

  get_bom_product_info: actionWithRight('production_bom.show', ({ bom_product_id }, { book }) => {
    const found = book.get(product, bom_product_id)
    const count = (kind: string) => countParts(book, kind, [found.id])(found.id)
    return {
      ProductInfo: {
        ...head(found),
        material_count: count('bomMaterial'),
        process_count: count('bomProcess'),
      },
    }
  }),

  /** For one of the product, in the `unit` that is named: without any, in its smallest. */
  get_bom_material_list: actionWithRight(['production_bom.show', ...planners], (fields, context) => {
    const { bom_product_id = '', unit } = fields
    const lines = materialsOf(context, bom_product_id, unit, 1)
    const { offset, size } = parsePage(fields)
    return readable(context, {
      MaterialList: lines.slice(offset, offset + size),
      RecordCount: lines.length,
    })
  }),

  /** For several products, as many of each as are planned, in their units: lists joined with commas. */
  get_bom_material_list2: actionWithRight(['production_bom.show', ...planners], (fields, context) => {
    const [ids, quantities, units] = [fields.bom_product_id, fields.quantity, fields.unit].map((list) =>
      (list ?? '').split(','),
    ) as [string[], string[], string[]]
    const MaterialList = ids.flatMap((id, index) =>
      materialsOf(context, id, units[index], Number(quantities[index]) || 0),
    )
    return readable(context, { MaterialList, RecordCount: MaterialList.length })
  }),

  get_bom_material_info: actionWithRight('production_bom.show', ({ bom_material_id }, context) =>
    readable(context, { MaterialInfo: pictured(context)(context.book.get(bomMaterial, bom_material_id)) }),
  ),

  bom_material_save: actionWithRight(
    addOrEditRight('production_bom', 'bom_material_id'),
    (fields, { book }) => ({
      id: book.save(bomMaterial, fields, fields.bom_material_id).id,
    }),
  ),

  /** The whole list at once: what it lacks is gone. */
  bom_material_save2: actionWithRight(
    ['production_bom.edit', 'production_bom.add'],
    ({ bom_product_id, material_data }, { book }) => {
      const lines = parseList(material_data ?? '', 'material_data')
      if (!lines.length) refuse('BOM物料不能为空')
      const made = book.get(product, bom_product_id)
      book.setOwned(made, bomMaterial, lines)
      // Whoever has the old list open has to see this one first.
      book.patch(product, made.id, {})
    },
  ),

  bom_material_delete: actionWithRight('production_bom.delete', ({ bom_material_id }, { book }) =>
    book.remove(bomMaterial, bom_material_id),
  ),

  get_bom_process_list: actionWithRight(['production_bom.show', ...planners], (fields, { book }) => {
    const { bom_product_id } = fields
    const { rows, count } = book.list(bomProcess, {
      where: { bom_product_id },
      order: 'execution_order',
      page: fields,
    })
    return {
      ProcessList: rows.map(shownProcedure).map(({ charging_type_cn, employees, ...each }) => ({
        ...each,
        // The list shows both as they come.
        charging_type: charging_type_cn,
        employee_ids: employees,
      })),
      RecordCount: count,
    }
  }),

  get_bom_process_info: actionWithRight('production_bom.show', ({ bom_process_id }, { book }) => ({
    ProcessInfo: shownProcedure(book.get(bomProcess, bom_process_id)),
  })),

  bom_process_save: actionWithRight(
    addOrEditRight('production_bom', 'bom_process_id'),
    ({ process_employee_data: employee_list, ...fields }, { book }) => ({
      id: book.save(bomProcess, { ...fields, employee_list }, fields.bom_process_id).id,
    }),
  ),

  /** Takes procedures of the library into a bill of materials, where they are its own. */
  bom_process_save2: actionWithRight(
    ['production_bom.edit', 'production_bom.add'],
    ({ bom_product_id, process_ids = '' }, { book }) => {
      if (!process_ids) refuse('请选择工序')
      for (const id of process_ids.split(','))
        book.save(bomProcess, { bom_product_id, ...pickFields(procedure, book.get(process, id)) })
    },
  ),

  bom_process_delete: actionWithRight('production_bom.delete', ({ bom_process_id }, { book }) =>
    book.remove(bomProcess, bom_process_id),
  ),

  get_process_list: actionWithRight(['production_process.show', 'production_bom.show', ...planners], library),

  get_process_info: actionWithRight('production_process.show', ({ process_id }, { book }) => ({
    ProcessInfo: shownProcedure(book.get(process, process_id)),
  })),

  process_save: actionWithRight(
    addOrEditRight('production_process', 'process_id'),
    ({ process_employee_data: employee_list, ...fields }, { book }) => ({
      id: book.save(process, { ...fields, employee_list }, fields.process_id).id,
    }),
  ),

  process_delete: actionWithRight('production_process.delete', ({ process_id }, { book }) =>
    book.remove(process, process_id),
  ),

  /**
   * What a task may take its procedures from: the library, or the bill of materials of its product. That says what a
   * piece earns; a task may count in a larger `unit`.
   */
  select_process: actionWithRight(
    ['production_process.show', 'production_bom.show', ...planners],
    ({ bom_product_id = '', unit, ...fields }, context) => {
      if (!Number(bom_product_id)) return library(fields, context)
      const found = context.book.all(bomProcess, { where: { bom_product_id } })
      const pieces = holds(context, bom_product_id, unit)
      const paid = (each: (typeof found)[number]) =>
        each.charging_type === charging.piece ? { ...each, wage: round(each.wage * pieces, 8) } : each
      return { ProcessList: inOrder(found).map(paid).map(shownProcedure), RecordCount: found.length }
    },
  ),
} satisfies Actions
