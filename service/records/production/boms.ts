import { chargingTypes } from '../../../src/shared/wages'
import {
  type Book,
  type StoredRecord,
  type Values,
  int,
  idOf,
  defineKind,
  kinds,
  price,
  quantity,
  rate,
  refuse,
  round,
  rows,
  serverOnly,
  text,
} from '../../core'
import { goodsLineFields, resolveLineUnits, productUnits } from '../goods/goodsLines'
import { defaultPurchasePrice } from '../goods/productReply'
import { type Product, product, getProduct } from '../goods/products'

// Bills of materials: the materials and procedures that a product needs. They are parts of the product. Procedures are
// copied from a library.

/** The fields of a procedure in the library, in a bill of materials and in a task. */
export const procedureFields = {
  process_name: text,
  execution_order: rate,
  charging_type: { ...int, default: chargingTypes.piece },
  /** For one piece or one hour, in yuan. */
  wage: price,
  /** Expected time, in hours. */
  time_consuming: quantity,
  is_required_acceptance: int,
  remark: text,
  employee_list: rows({ employee_id: idOf('employee'), employee_name: text }),
}
const requiredFields = { process_name: '工序名称不能为空', employee_list: '请选择员工' }

export const process = defineKind('process', procedureFields, {
  title: '工序',
  dataset: 'bom',
  module: 'production_process',
  nameField: 'process_name',
  required: requiredFields,
  searchFields: ['process_name', 'remark'],
})

/** Reference to the product that owns the bill of materials. */
const productReference = { bom_product_id: idOf('product') }
const bomPartOptions = { dataset: 'bom', module: 'production_bom', belongsTo: 'bom_product_id' } as const

export const bomProcess = defineKind(
  'bomProcess',
  { ...productReference, ...procedureFields },
  { ...bomPartOptions, title: '产品工序', nameField: 'process_name', required: requiredFields },
)

/** Returns the line, or refuses the request if its quantity is negative. */
export function requireNonNegativeQuantity<Line extends Values<typeof goodsLineFields>>(line: Line): Line {
  return line.quantity < 0 ? refuse(`[${line.product_name}]数量不能小于0`) : line
}

interface PricedLine extends Values<typeof goodsLineFields> {
  id: number
  purchase_price?: number
  /** The price of an outsourced product. */
  unit_price?: number
  has_entered_price: number
}

/**
 * Completes a line whose price its form fills in from the product. A user has entered the price (`has_entered_price`) if it is
 * another one. `kind` is the name of the kind of the line.
 *
 * Forms demand a price for materials. If a material has none yet, the entered one is an estimate that counts until then.
 */
export function completePricedLine<Line extends PricedLine>(book: Book, line: Line, kind: string): Line {
  const completed = resolveLineUnits(book, [requireNonNegativeQuantity(line)])[0]!
  const { product_id, unit, unit_price, purchase_price = unit_price } = completed
  const stored = book.find(kinds.get(kind)!, line.id)
  // A bill of materials shows the present price, a task the stored one.
  const loaded = stored && kind === bomMaterial.name ? withCurrentPrice(book, stored as BomMaterial) : stored
  const isUnchanged =
    loaded?.product_id === product_id &&
    loaded.unit === unit &&
    (loaded.purchase_price ?? loaded.unit_price) === purchase_price
  if (isUnchanged) return { ...completed, has_entered_price: loaded.has_entered_price }
  const pricedProduct = getProduct(book, product_id)
  const filledInPrice = defaultPurchasePrice(book, pricedProduct, unit).price
  const isEstimate = !filledInPrice && kind.endsWith('Material')
  return { ...completed, has_entered_price: Number(purchase_price !== filledInPrice && !isEstimate) }
}

/** A material of a product: the quantity that one piece of the product needs, counted in the product's base unit. */
export const bomMaterial = defineKind(
  'bomMaterial',
  {
    ...productReference,
    ...goodsLineFields,
    /** Unlike in documents, the stored name changes when the material is renamed. */
    product_id: idOf('product'),
    /** Price when the line was saved. `withCurrentPrice` returns what the material costs now. */
    purchase_price: price,
    /** 1 if the user has entered the price, which can be 0. 0 if the form has filled it in from the material's product. */
    has_entered_price: serverOnly(int),
    amount: price,
    remark: text,
  },
  {
    ...bomPartOptions,
    title: '产品物料',
    nameField: 'product_name',
    required: { product_id: '请选择物料信息' },
    deriveFields: (line, book) => completePricedLine(book, line, 'bomMaterial'),
  },
)
type BomMaterial = StoredRecord<(typeof bomMaterial)['shape']>

/** Returns a line with what the material costs now. A price that the user has entered in the line stays the same. */
export function withCurrentPrice(book: Book, material: BomMaterial): BomMaterial {
  const { product_id, unit, has_entered_price } = material
  const materialProduct = getProduct(book, product_id)
  const purchase_price =
    (!has_entered_price && defaultPurchasePrice(book, materialProduct, unit).price) || material.purchase_price
  if (purchase_price === material.purchase_price) return material
  return { ...material, purchase_price, amount: round(purchase_price * material.quantity, 8) }
}

/** Returns what the materials for one piece of a product cost now, in yuan. 0 without a bill of materials. */
export const bomCost = (book: Book, productId: number): number =>
  book
    .getOwned({ id: productId }, bomMaterial)
    .map((material) => withCurrentPrice(book, material))
    .reduce((sum, { purchase_price, quantity }) => sum + purchase_price * quantity, 0)

/**
 * Returns the new names of renamed units, by their old names. A unit counts as renamed if its name is gone, and another one
 * has its size now.
 */
function findRenamedUnits(oldProduct: Product, newProduct: Product): Map<string, string> {
  const units = productUnits(newProduct)
  const newNames = new Map<string, string>()
  for (const { unit: oldName, ratio } of productUnits(oldProduct)) {
    const stillExists = units.some(({ unit }) => unit === oldName)
    const unitOfSameSize = units.find((unit) => unit.ratio === ratio)
    if (!stillExists && unitOfSameSize) newNames.set(oldName, unitOfSameSize.unit)
  }
  return newNames
}

/**
 * Replaces renamed units of a product in bills of materials and assembled products. Call it after the product was saved.
 *
 * Documents keep the old names. The function stores these names in the product's `renamed_units`.
 */
export function updateRenamedUnits(book: Book, oldProduct: Product, newProduct: Product): void {
  const newNames = findRenamedUnits(oldProduct, newProduct)
  if (!newNames.size) return
  const earlierRenames = oldProduct.renamed_units.map(({ unit, now }) => ({
    unit,
    now: newNames.get(now) ?? now,
  }))
  const latestRenames = [...newNames].map(([unit, now]) => ({ unit, now }))
  const currentNames = productUnits(newProduct).map(({ unit }) => unit)
  book.patch(product, newProduct.id, {
    renamed_units: [...earlierRenames, ...latestRenames].filter(({ unit }) => !currentNames.includes(unit)),
  })
  replaceUnitsInParts(book, newProduct.id, newNames)
}

/** Replaces old names of a product's units wherever the product is a material or an assembly part. */
function replaceUnitsInParts(book: Book, productId: number, newNames: Map<string, string>): void {
  type Part = Pick<Values<typeof goodsLineFields>, 'product_id' | 'unit'>
  const hasOldName = ({ product_id, unit }: Part) => product_id === productId && newNames.has(unit)
  const withNewName = <P extends Part>(part: P) => {
    const unit = newNames.get(part.unit)!
    // With a matching `measured`, the part keeps its ratio.
    return hasOldName(part) ? { ...part, unit, measured: `${productId} ${unit}` } : part
  }
  // The table `mentions` contains which records refer to which others.
  const references = book.withHiddenRecords.query<{ id: number; kind: string }>(
    `select id, kind from mentions cross join records on id = record
     where named = @id and book = @book and deleted = 0 and kind in ('bomMaterial', 'product')`,
    { id: productId },
  )
  for (const { id, kind } of references) {
    if (kind === 'product') {
      const { assemble_list } = book.withHiddenRecords.get(product, id)
      if (assemble_list.some(hasOldName))
        book.patch(product, id, { assemble_list: assemble_list.map(withNewName) })
    } else {
      const material = book.withHiddenRecords.get(bomMaterial, id)
      if (hasOldName(material)) book.patch(bomMaterial, id, withNewName(material))
    }
  }
}

export type Procedure = Pick<StoredRecord<typeof procedureFields>, 'charging_type' | 'employee_list'>

/**
 * Adds texts for pages to a procedure:
 * - `charging_type_cn`: whether the work is paid by the piece or by the hour.
 * - `employees`: the names of all employees.
 * - `employee_list_cn`: a short form of these names, such as "张三等2人".
 */
export const toProcedureReply = <P extends Procedure>(procedure: P) => {
  const [first] = procedure.employee_list
  return {
    ...procedure,
    charging_type_cn: procedure.charging_type === chargingTypes.time ? '计时' : '计件',
    employees: procedure.employee_list.map(({ employee_name }) => employee_name).join('、'),
    employee_list_cn: first ? `${first.employee_name}等${procedure.employee_list.length}人` : '',
  }
}

/** Returns a new array, sorted by `execution_order`. */
export const sortProcedures = <P extends { execution_order: number }>(procedures: P[]): P[] =>
  procedures.toSorted((one, other) => one.execution_order - other.execution_order)

/**
 * Counts the records of a kind that belong to each owner. Returns a function that takes the id of an owner and returns the
 * number. `kind` is the name of the kind, such as 'bomMaterial'.
 */
export function countOwnedRecords(book: Book, kind: string, ownerIds: number[]): (ownerId: number) => number {
  const rows = book.withHiddenRecords.query<{ id: number; count: number }>(
    `select owner_id as id, count(*) as count from records
     where owner_id in (select value from json_each(@ids)) and owner_id > 0 and kind = @kind and deleted = 0
     group by owner_id`,
    { ids: JSON.stringify(ownerIds), kind },
  )
  const counts = new Map(rows.map(({ id, count }) => [id, count]))
  return (id) => counts.get(id) ?? 0
}
