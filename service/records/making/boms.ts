import {
  type Book,
  type StoredRecord,
  type Values,
  int,
  idOf,
  defineKind,
  price,
  quantity,
  rate,
  refuse,
  rows,
  text,
} from '../../core'
import { goods, measured, unitsOf } from '../goods/goodsLines'
import { type Product, product } from '../goods/products'

// What products are made of, and how: each has a bill of materials, made of parts of the product, and takes its procedures
// from the library.

/** Work is paid by the piece or by the hour. */
export const charging = { piece: 1, time: 2 }

/** One step of the making, wherever it stands: in which order it comes, what it earns, and who does it. */
export const procedure = {
  process_name: text,
  execution_order: rate,
  charging_type: { ...int, default: charging.piece },
  /** For a piece, or for an hour. */
  wage: price,
  /** How many hours it usually takes. */
  time_consuming: quantity,
  is_required_acceptance: int,
  remark: text,
  employee_list: rows({ employee_id: idOf('employee'), employee_name: text }),
}
const needed = { process_name: '工序名称不能为空', employee_list: '请选择员工' }

export const process = defineKind('process', procedure, {
  title: '工序',
  dataset: 'bom',
  module: 'production_process',
  nameField: 'process_name',
  required: needed,
  searchFields: ['process_name', 'remark'],
})

/** The product whose bill of materials it is a part of. */
const ofProduct = { bom_product_id: idOf('product') }
const part = { dataset: 'bom', module: 'production_bom', belongsTo: 'bom_product_id' } as const

export const bomProcess = defineKind(
  'bomProcess',
  { ...ofProduct, ...procedure },
  { ...part, title: '产品工序', nameField: 'process_name', required: needed },
)

/** Refuses what nobody can plan. */
export function notBelow0<Line extends Values<typeof goods>>(line: Line): Line {
  return line.quantity < 0 ? refuse(`[${line.product_name}]数量不能小于0`) : line
}

/** How much of a material one piece of the product takes, in the product's smallest unit. */
export const bomMaterial = defineKind(
  'bomMaterial',
  {
    ...ofProduct,
    ...goods,
    /** A document keeps the name that its goods had; what a product is made of is called as it is now. */
    product_id: idOf('product'),
    purchase_price: price,
    amount: price,
    remark: text,
  },
  {
    ...part,
    title: '产品物料',
    nameField: 'product_name',
    required: { product_id: '请选择物料信息' },
    deriveFields: (line, book) => measured(book, [notBelow0(line)])[0]!,
  },
)

/**
 * Where a product's units are called otherwise now, so they are in what others are made or put together of. Documents keep
 * the old names: the product knows them, too.
 */
export function renameUnits(book: Book, old: Product, saved: Product): void {
  const units = unitsOf(saved)
  const names = new Map<string, string>()
  for (const { unit, ratio } of unitsOf(old)) {
    const now = !units.some((each) => each.unit === unit) && units.find((each) => each.ratio === ratio)
    if (now) names.set(unit, now.unit)
  }
  if (!names.size) return
  const before = old.renamed_units.map(({ unit, now }) => ({ unit, now: names.get(now) ?? now }))
  const renamed_units = [...before, ...[...names].map(([unit, now]) => ({ unit, now }))]
  book.patch(product, saved.id, {
    renamed_units: renamed_units.filter(({ unit }) => !units.some((each) => each.unit === unit)),
  })
  type Part = Pick<Values<typeof goods>, 'product_id' | 'unit'>
  const isOld = ({ product_id, unit }: Part) => product_id === saved.id && names.has(unit)
  const renamed = <P extends Part>(part: P) => {
    const unit = names.get(part.unit)!
    return isOld(part) ? { ...part, unit, measured: `${saved.id} ${unit}` } : part
  }
  const naming = book.unrestricted.query<{ id: number; kind: string }>(
    `select id, kind from mentions cross join records on id = record
     where named = @id and book = @book and deleted = 0 and kind in ('bomMaterial', 'product')`,
    { id: saved.id },
  )
  for (const { id, kind } of naming) {
    if (kind === 'product') {
      const { assemble_list } = book.unrestricted.get(product, id)
      if (assemble_list.some(isOld)) book.patch(product, id, { assemble_list: assemble_list.map(renamed) })
    } else {
      const line = book.unrestricted.get(bomMaterial, id)
      if (isOld(line)) book.patch(bomMaterial, id, renamed(line))
    }
  }
}

type Procedure = Pick<StoredRecord<typeof procedure>, 'charging_type' | 'employee_list'>

/** A procedure as pages show it: its codes, and what people call them. */
export const shownProcedure = <P extends Procedure>(each: P) => {
  const [first] = each.employee_list
  return {
    ...each,
    charging_type_cn: each.charging_type === charging.time ? '计时' : '计件',
    employees: each.employee_list.map(({ employee_name }) => employee_name).join('、'),
    employee_list_cn: first ? `${first.employee_name}等${each.employee_list.length}人` : '',
  }
}

/** As they are worked through. */
export const inOrder = <P extends { execution_order: number }>(procedures: P[]): P[] =>
  procedures.toSorted((one, other) => one.execution_order - other.execution_order)

/** How many parts of a kind the records of a page have, by their ids. */
export function countParts(book: Book, kind: string, ids: number[]): (id: number) => number {
  const rows = book.unrestricted.query<{ id: number; count: number }>(
    `select owner_id as id, count(*) as count from records
     where owner_id in (select value from json_each(@ids)) and owner_id > 0 and kind = @kind and deleted = 0
     group by owner_id`,
    { ids: JSON.stringify(ids), kind },
  )
  const counts = new Map(rows.map(({ id, count }) => [id, count]))
  return (id) => counts.get(id) ?? 0
}
