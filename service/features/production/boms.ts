import { chargingTypes } from '../../../src/shared/wages'
import { productTypes } from '../../../src/shared/comeTypes'
import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import { type RequestFields, parseList, pickFields, refuse, round, parsePage } from '../../core'
import { omitUnavailableReferences } from '../../core/references'
import { categorySubtreeIds } from '../../records/goods/productCategories'
import { findProductUnit } from '../../records/goods/goodsLines'
import { productTypesByFilter, productListOrder } from '../../records/goods/productLists'
import { type Product, product } from '../../records/goods/products'
import {
  type Procedure,
  bomMaterial,
  bomProcess,
  countOwnedRecords,
  sortProcedures,
  procedureFields,
  process,
  toProcedureReply,
  withCurrentPrice,
} from '../../records/production/boms'
import { withProductPicture, maskPrices } from './lineReplies'

/** Rights to plan tasks. Users with them can read bills of materials and the library of procedures. */
const plannerRights = ['production_task.add', 'production_task.edit'] as const

const toProductReply = ({ id, product_name, spec, unit, category_name, revision }: Product) => ({
  id,
  revision,
  product_name,
  spec,
  unit,
  category_name,
})

/** Converts a filter of the request: 1 only products with such parts, 2 only those without, otherwise all. */
const parseOwnedFilter = (code: string | undefined) => {
  if (code === '1') return true
  return code === '2' ? false : undefined
}

function listProducts(fields: RequestFields, context: Context) {
  const { book } = context
  const { rows, count } = book.list(product, {
    where: {
      product_type: productTypesByFilter[productTypes.goods],
      is_recycle_bin: 0,
      category_id: categorySubtreeIds(book, fields.category_id),
    },
    hasOwned: {
      bomMaterial: parseOwnedFilter(fields.is_set_material),
      bomProcess: parseOwnedFilter(fields.is_set_process),
    },
    keyword: fields.keyword,
    order: productListOrder(context),
    page: fields,
  })
  const ids = rows.map(({ id }) => id)
  const countMaterials = countOwnedRecords(book, 'bomMaterial', ids)
  const countProcedures = countOwnedRecords(book, 'bomProcess', ids)
  const addPicture = withProductPicture(context)
  return {
    ProductList: rows.map((row) => ({
      ...toProductReply(row),
      product_img: addPicture({ product_id: row.id }).product_img,
      material_count: countMaterials(row.id),
      process_count: countProcedures(row.id),
    })),
    RecordCount: count,
  }
}

/** Returns how many pieces one unit of a product contains. Without a unit: 1. */
function piecesPerUnit({ book }: Context, productId: string, unit = ''): number {
  const record = book.get(product, productId)
  return findProductUnit(record, unit)?.ratio ?? 1
}

/** Returns the materials for a number of products, counted in one of their units. A bill of materials is for one piece. */
function calculateMaterials(context: Context, productId: string, unit: string | undefined, count: number) {
  const pieces = piecesPerUnit(context, productId, unit) * count
  return context.book
    .all(bomMaterial, { where: { bom_product_id: productId }, order: 'id' })
    .map((line) => withCurrentPrice(context.book, line))
    .map(withProductPicture(context))
    .map((line) => {
      if (pieces === 1) return line
      const quantity = round(line.quantity * pieces, 6)
      return { ...line, quantity, amount: round(line.purchase_price * quantity, 8) }
    })
}

function listLibrary(fields: RequestFields, { book }: Context, toRow = toProcedureReply) {
  const { rows, count } = book.list(process, {
    keyword: fields.keyword,
    order: 'execution_order',
    page: fields,
  })
  return { ProcessList: rows.map(toRow), RecordCount: count }
}

export const ProductionService = {
  get_bom_product_list: actionWithRight('production_bom.show', listProducts),

  get_bom_product_info: actionWithRight('production_bom.show', ({ bom_product_id }, { book }) => {
    const record = book.get(product, bom_product_id)
    const count = (kind: string) => countOwnedRecords(book, kind, [record.id])(record.id)
    return {
      ProductInfo: {
        ...toProductReply(record),
        material_count: count('bomMaterial'),
        process_count: count('bomProcess'),
      },
    }
  }),

  /** For one product, counted in `unit`. Without `unit`, in its base unit. */
  get_bom_material_list: actionWithRight(['production_bom.show', ...plannerRights], (fields, context) => {
    const { bom_product_id = '', unit } = fields
    const lines = calculateMaterials(context, bom_product_id, unit, 1)
    const { offset, size } = parsePage(fields)
    return maskPrices(context, {
      MaterialList: lines.slice(offset, offset + size),
      RecordCount: lines.length,
    })
  }),

  /** For several products. Their ids, quantities and units are comma-separated lists. */
  get_bom_material_list2: actionWithRight(['production_bom.show', ...plannerRights], (fields, context) => {
    const { bom_product_id: productIds = '', quantity = '', unit = '' } = fields
    const quantities = quantity.split(',')
    const units = unit.split(',')
    const MaterialList = productIds
      .split(',')
      .flatMap((id, index) => calculateMaterials(context, id, units[index], Number(quantities[index]) || 0))
    return maskPrices(context, { MaterialList, RecordCount: MaterialList.length })
  }),

  get_bom_material_info: actionWithRight('production_bom.show', ({ bom_material_id }, context) => {
    const material = withCurrentPrice(context.book, context.book.get(bomMaterial, bom_material_id))
    return maskPrices(context, { MaterialInfo: withProductPicture(context)(material) })
  }),

  bom_material_save: actionWithRight(
    addOrEditRight('production_bom', 'bom_material_id'),
    ({ bom_material_id, ...fields }, { book }) => ({
      id: book.save(bomMaterial, fields, bom_material_id).id,
    }),
  ),

  /** Replaces all materials of a product. */
  bom_material_save2: actionWithRight(
    ['production_bom.edit', 'production_bom.add'],
    ({ bom_product_id, material_data }, { book }) => {
      const lines = parseList(material_data ?? '', 'material_data')
      if (!lines.length) refuse('BOM物料不能为空')
      const owner = book.get(product, bom_product_id)
      book.replaceOwned(owner, bomMaterial, lines)
      // Increases the product's revision, so that a form with the old list can't be saved.
      book.patch(product, owner.id, {})
    },
  ),

  bom_material_delete: actionWithRight('production_bom.delete', ({ bom_material_id }, { book }) =>
    book.remove(bomMaterial, bom_material_id),
  ),

  get_bom_process_list: actionWithRight(['production_bom.show', ...plannerRights], (fields, { book }) => {
    const { bom_product_id } = fields
    const { rows, count } = book.list(bomProcess, {
      where: { bom_product_id },
      order: 'execution_order',
      page: fields,
    })
    return {
      ProcessList: rows.map(toProcedureReply).map(({ charging_type_cn, employees, ...procedure }) => ({
        ...procedure,
        // The page shows both fields without converting them.
        charging_type: charging_type_cn,
        employee_ids: employees,
      })),
      RecordCount: count,
    }
  }),

  get_bom_process_info: actionWithRight('production_bom.show', ({ bom_process_id }, { book }) => ({
    ProcessInfo: toProcedureReply(book.get(bomProcess, bom_process_id)),
  })),

  bom_process_save: actionWithRight(
    addOrEditRight('production_bom', 'bom_process_id'),
    ({ process_employee_data: employee_list, ...fields }, { book }) => ({
      id: book.save(bomProcess, { ...fields, employee_list }, fields.bom_process_id).id,
    }),
  ),

  /** Copies procedures from the library into a bill of materials. */
  bom_process_save2: actionWithRight(
    ['production_bom.edit', 'production_bom.add'],
    ({ bom_product_id, process_ids = '' }, { book }) => {
      if (!process_ids) refuse('请选择工序')
      for (const id of process_ids.split(','))
        book.save(bomProcess, { bom_product_id, ...pickFields(procedureFields, book.get(process, id)) })
    },
  ),

  bom_process_delete: actionWithRight('production_bom.delete', ({ bom_process_id }, { book }) =>
    book.remove(bomProcess, bom_process_id),
  ),

  get_process_list: actionWithRight(
    ['production_process.show', 'production_bom.show', ...plannerRights],
    listLibrary,
  ),

  get_process_info: actionWithRight('production_process.show', ({ process_id }, { book }) => ({
    ProcessInfo: toProcedureReply(book.get(process, process_id)),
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
   * Procedures that a task can use: those of its product, or without a product those of the library. Wages are for one
   * piece; with a larger `unit` they are multiplied. Employees who have left are left out.
   */
  select_process: actionWithRight(
    ['production_process.show', 'production_bom.show', ...plannerRights],
    ({ bom_product_id = '', unit, ...fields }, context) => {
      const toTaskProcedure = <P extends Procedure>(procedure: P) =>
        toProcedureReply(omitUnavailableReferences(context.book, procedureFields, procedure))
      if (!Number(bom_product_id)) return listLibrary(fields, context, toTaskProcedure)
      const procedures = context.book.all(bomProcess, { where: { bom_product_id } })
      const pieces = piecesPerUnit(context, bom_product_id, unit)
      const withWagePerUnit = (procedure: (typeof procedures)[number]) =>
        procedure.charging_type === chargingTypes.piece
          ? { ...procedure, wage: round(procedure.wage * pieces, 8) }
          : procedure
      return {
        ProcessList: sortProcedures(procedures).map(withWagePerUnit).map(toTaskProcedure),
        RecordCount: procedures.length,
      }
    },
  ),
} satisfies Actions
