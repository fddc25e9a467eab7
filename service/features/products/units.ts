import { type Actions, signedInAction, actionWithRight, addOrEditRight } from '../../actions'
import { type Book, jsonPath, refuse } from '../../core'
import { product, unit } from '../../records/goods/products'
import { keepMeasures } from './measures'

const named = ['unit', 'vice_unit1', 'vice_unit2', 'vice_unit3'] as const

/** The products that are measured in a unit, in whichever place, or have a part that is. */
const measuredIn = (book: Book, name: string) =>
  book.query<{ id: number }>(
    `select id from records where book = @book and kind = 'product' and deleted = 0
       and (@name in (${named.map((field) => `fields ->> ${jsonPath(product, field)}`).join(', ')})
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
    // Products know their units by name.
    const others = book.all(unit, { where: { unit_name } }).filter((each) => each.id !== id)
    if (others.length) refuse(`单位"${unit_name}"已存在`)
    if (!old || old.unit_name === unit_name) return
    for (const { id } of measuredIn(book.unrestricted, old.unit_name)) {
      const kept = book.unrestricted.get(product, id)
      const renamed = named.filter((field) => kept[field] === old.unit_name)
      const saved = book.patch(product, id, Object.fromEntries(renamed.map((field) => [field, unit_name])))
      keepMeasures(book, saved, kept)
    }
  }),

  DeleteUnit: actionWithRight('stock_product_list.delete', ({ unitId }, { book }) => {
    const { id, unit_name } = book.get(unit, unitId)
    if (measuredIn(book.unrestricted, unit_name).length) refuse('该单位已被使用,不能删除')
    book.remove(unit, id)
  }),
} satisfies Actions
