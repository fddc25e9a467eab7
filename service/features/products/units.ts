import { type Actions, signedInAction, actionWithRight, addOrEditRight } from '../../actions'
import { type Book, jsonPath, refuse } from '../../core'
import { product, unit } from '../../records/goods/products'
import { checkAndRenameUnits } from './unitChanges'

const unitFields = ['unit', 'vice_unit1', 'vice_unit2', 'vice_unit3'] as const

/** Finds the products that have a unit with this name, or an assembly part in that unit. */
const findProductsWithUnit = (book: Book, name: string) =>
  book.query<{ id: number }>(
    `select id from records where book = @book and kind = 'product' and deleted = 0
       and (@name in (${unitFields.map((field) => `fields ->> ${jsonPath(product, field)}`).join(', ')})
         or exists (select 1 from json_each(fields, ${jsonPath(product, 'assemble_list')})
           where value ->> ${jsonPath(product, 'assemble_list', 'unit')} = @name))`,
    { name },
  )

export const StockService = {
  GetUnitList: signedInAction((_, { book }) => ({ UnitList: book.all(unit, { order: 'sort_order' }) })),
  GetUnitInfo: signedInAction(({ unitId }, { book }) => ({ UnitInfo: book.get(unit, unitId) })),

  SaveUnit: actionWithRight(addOrEditRight('stock_product_list', 'unitId'), (fields, { book }) => {
    const old = Number(fields.unitId) > 0 ? book.get(unit, fields.unitId) : undefined
    const { id, unit_name } = book.save(unit, fields, fields.unitId)
    // Products refer to their units by name.
    const others = book.all(unit, { where: { unit_name } }).filter((other) => other.id !== id)
    if (others.length) refuse(`单位"${unit_name}"已存在`)
    if (!old || old.unit_name === unit_name) return
    for (const { id: productId } of findProductsWithUnit(book.withHiddenRecords, old.unit_name)) {
      const oldProduct = book.withHiddenRecords.get(product, productId)
      const fieldsWithOldName = unitFields.filter((field) => oldProduct[field] === old.unit_name)
      const newNames = Object.fromEntries(fieldsWithOldName.map((field) => [field, unit_name]))
      const saved = book.patch(product, productId, newNames)
      checkAndRenameUnits(book, saved, oldProduct)
    }
  }),

  DeleteUnit: actionWithRight('stock_product_list.delete', ({ unitId }, { book }) => {
    const { id, unit_name } = book.get(unit, unitId)
    if (findProductsWithUnit(book.withHiddenRecords, unit_name).length) refuse('该单位已被使用,不能删除')
    book.remove(unit, id)
  }),
} satisfies Actions
