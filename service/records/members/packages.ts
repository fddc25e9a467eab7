import {
  type Book,
  type StoredRecord,
  attachments,
  int,
  date,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  rowsWithIds,
  notBelow0,
  price,
  quantity,
  refuse,
  round,
  rows,
  text,
} from '../../core'
import { productTypes } from '../../../src/shared/comeTypes'
import type { Document, DocumentLine } from '../deals/documents'
import { opTypeOf } from '../deals/sides'
import { piecesOf } from '../goods/goodsLines'
import { product } from '../goods/products'
import { memberOf } from './members'

// Packages that members hold, each good for so many uses of some goods and services, and their use. What one of them still
// holds the ledger says: its item is the package, the party a line of it.

defineLedger(
  'packageUses',
  notBelow0(
    ({ before, now }) =>
      `套餐项目仅剩${before.quantity}次,不足以扣除${round(before.quantity - now.quantity, 6)}次`,
  ),
)

/** The last day of what has none. */
const forever = '9999-12-31'

const used = {
  product_name: text,
  spec: text,
  unit: text,
  quantity,
}

/** A package as a member has bought it, with the uses and the last day that the catalogue had then. */
export const memberPackage = defineKind(
  'memberPackage',
  {
    payee_id: idOf('counterparty'),
    payee_name: text,
    product_id: idOf('product', { hasFixedName: true }),
    product_name: text,
    sale_price: price,
    date,
    last_day: { ...date, default: forever },
    /** The line of the order that sold it. */
    line_id: int,
    product_list: rowsWithIds({ product_id: idOf('product', { hasFixedName: true }), ...used }),
    remain_quantity: fromLedger('packageUses', 'quantity'),
  },
  {
    title: '会员套餐',
    dataset: 'memberLedger',
    module: 'package_list',
    effects: ({ id: item, product_list }) =>
      product_list.map(({ id: party, quantity }) => ({ ledger: 'packageUses', item, party, quantity })),
  },
)
export type MemberPackage = StoredRecord<(typeof memberPackage)['shape']>

/** What can still be used on a day. */
export const usable = (payee_id: number | string | undefined, today: string) => ({
  payee_id: Number(payee_id) || -1,
  last_day: { from: today },
  remain_quantity: { from: 0.000001 },
})
export const packageCount = ({ unrestricted: whole }: Book, member: number, today: string): number =>
  whole.totals(memberPackage, { where: usable(member, today) }).count

export const lastDayText = ({ last_day }: MemberPackage) => (last_day === forever ? '永久有效' : last_day)

/** One visit, at which a member has used some of what its packages hold. */
export const packageUse = defineKind(
  'packageUse',
  {
    date,
    payee_id: idOf('counterparty'),
    payee_name: text,
    project_id: idOf('project'),
    project_name: text,
    remark: text,
    product_list: rows({ package_id: idOf('memberPackage'), line_id: int, ...used }),
    /** How many uses in all. */
    uses: quantity,
    attach_list: attachments,
  },
  {
    title: '套餐消费',
    dataset: 'memberLedger',
    module: 'billing_cashier',
    required: { date: '请选择消费日期', payee_id: '请选择会员', product_list: '请选择套餐消费项目' },
    searchFields: ['payee_name', 'project_name', 'remark'],
    // No money, but lists sum by it.
    charge_amount: 'uses',
    deriveFields(visit, book) {
      const product_list = visit.product_list.map((each) => ({ ...each, ...heldFor(book, visit, each) }))
      return {
        product_list,
        uses: round(
          product_list.reduce((sum, { quantity }) => sum + quantity, 0),
          6,
        ),
      }
    },
    effects: ({ product_list }) =>
      product_list.map(({ package_id: item, line_id: party, quantity }) => ({
        ledger: 'packageUses',
        item,
        party,
        quantity: -quantity,
      })),
  },
)

/** What a use is of, as its package says; refuses what can't be used. */
function heldFor(
  book: Book,
  { payee_id, date }: { payee_id: number; date: string },
  { package_id, line_id, quantity }: { package_id: number; line_id: number; quantity: number },
) {
  const held = book.get(memberPackage, package_id)
  const line = held.product_list.find(({ id }) => id === line_id)
  if (held.payee_id !== payee_id || !line) refuse('所选套餐项目不属于该会员')
  const { product_name, spec, unit } = line
  if (quantity <= 0) refuse(`[${product_name}]消费次数不能为0`)
  if (date > held.last_day) refuse(`[${held.product_name}]已于${held.last_day}到期`)
  return { product_name, spec, unit }
}

/** A package that came back with its order, unused. */
export const packageReturn = defineKind(
  'packageReturn',
  { date, package_id: idOf('memberPackage'), product_list: rows({ line_id: int, quantity }) },
  {
    title: '套餐退货',
    dataset: 'memberLedger',
    effects: ({ package_id: item, product_list }) =>
      product_list.map(({ line_id: party, quantity }) => ({
        ledger: 'packageUses',
        item,
        party,
        quantity: -quantity,
      })),
  },
)

/** As many as one line may sell: each becomes a record. */
const mostPieces = 1000

const inPieces = ({ product_list }: Document) =>
  product_list
    .filter(({ product_type }) => product_type === productTypes.package)
    .map((line) => {
      const pieces = piecesOf(line)
      if (!Number.isInteger(pieces)) refuse(`[${line.product_name}]的数量必须是整数`)
      if (pieces > mostPieces) refuse(`[${line.product_name}]一次最多${mostPieces}${line.unit}`)
      return { line, pieces }
    })

/**
 * What the deal of an order does to the packages of its member: each piece sold becomes one, each that comes back goes while
 * nobody has used it. They belong to the order.
 */
export function givePackages(book: Book, order: Document): void {
  const sold = inPieces(order)
  if (sold.length) memberOf(book.unrestricted, order.payee_id)
  if (opTypeOf(order) === 2) {
    const returned: MemberPackage[] = []
    for (const { line, pieces } of sold) returned.push(...unused(book, order, line, pieces, returned))
    book.setOwned(order, packageReturn, returned.map(asReturned(order)))
  } else {
    const former = [...order.former_packages]
    /** One that the deal has given before it was taken back; further ones are as the catalogue has them. */
    const next = (product_id: number) => {
      const place = former.findIndex((each) => each.product_id === product_id)
      return former.splice(place, place < 0 ? 0 : 1)[0] ?? offered(book, product_id)
    }
    const given = sold.flatMap(({ line, pieces }) =>
      Array.from({ length: pieces }, () => packageOf(order, line, next(line.product_id))),
    )
    book.setOwned(order, memberPackage, given)
  }
}

/** A package as it is sold today. */
function offered(book: Book, id: number): Document['former_packages'][number] {
  const { product_name, valid_days, assemble_list } = book.unrestricted.get(product, id, true)
  const date = book.actor.now.slice(0, 10)
  const last = Date.parse(date) + valid_days * 86_400_000
  const last_day =
    valid_days && last < Date.parse(forever) ? new Date(last).toISOString().slice(0, 10) : forever
  return { product_id: id, product_name, date, last_day, product_list: assemble_list }
}

const packageOf = (
  { payee_id }: Document,
  { id: line_id, sale_price }: DocumentLine,
  { product_id, product_name, date, last_day, product_list }: Document['former_packages'][number],
) => ({
  payee_id,
  product_id,
  product_name,
  sale_price,
  date,
  last_day,
  line_id,
  product_list: product_list.map(({ product_id, product_name, spec, unit, quantity }) => ({
    id: 0,
    product_id,
    product_name,
    spec,
    unit,
    quantity,
  })),
})

const includes = ({ product_list }: MemberPackage) =>
  round(
    product_list.reduce((sum, { quantity }) => sum + quantity, 0),
    6,
  )

/** So many packages that a line gives back. */
function unused(
  book: Book,
  { payee_id }: Document,
  { refund_product_id, product_id, product_name }: DocumentLine,
  pieces: number,
  others: MemberPackage[],
): MemberPackage[] {
  const held = book.unrestricted
    .all(memberPackage, { where: { payee_id, product_id, line_id: refund_product_id || undefined } })
    .filter((each) => each.remain_quantity === includes(each) && !others.some(({ id }) => id === each.id))
  if (held.length < pieces) refuse(`[${product_name}]已被使用,不能退货`)
  return held.slice(0, pieces)
}

const asReturned =
  ({ date }: Document) =>
  ({ id: package_id, product_list }: MemberPackage) => ({
    date,
    package_id,
    product_list: product_list.map(({ id: line_id, quantity }) => ({ line_id, quantity })),
  })
