import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, type StoredRecord, refuse } from '../../core'
import { creditOffset, sideOf } from '../../records/money/offsets'
import { chosenDebts, openDebts } from '../../records/money/openDebts'
import { shownDebts } from './receipts'

const adding = ({ cancellation_type }: RequestFields) => `${sideOf(cancellation_type).module}.add` as const

/** The credit that a request names, as its user sees it. */
function creditOf({ cancellation_type, data_id }: RequestFields, { book }: Context) {
  const side = sideOf(cancellation_type)
  return { side, credit: book.get(side.kind, data_id) }
}

export const FinanceService = {
  GetMinusHGCancellation: actionWithRight(adding, (fields, context) => {
    const { side, credit } = creditOf(fields, context)
    const open = openDebts(context.book, side.ledger, credit.payee_id).filter((debt) => debt.open > 0)
    return { cancellation_list: shownDebts(context.book, side, open) }
  }),

  MinusHGCancellation: actionWithRight(adding, (fields, context) => {
    const { side, credit } = creditOf(fields, context)
    const settled_list = chosenDebts(fields.cancellation_ids, fields.cancellation_amount)
    if (!settled_list.length) refuse('对冲金额不能为0')
    const { id, payee_id } = credit
    context.book.save(creditOffset, {
      cancellation_type: side.bad_type,
      credit_id: id,
      payee_id,
      settled_list: settled_list.map(({ id, money }) => ({ id, money })),
    })
  }),

  /** The credit is open again, and so is what it was set off against. */
  MinusHGRevoke: actionWithRight(adding, (fields, context) => {
    const { side, credit } = creditOf(fields, context)
    const where = { cancellation_type: side.bad_type, credit_id: credit.id }
    const offsets = context.book.unrestricted
      .all(creditOffset, { where })
      .filter((each) => each.settled_list.length)
    if (!offsets.length) refuse('该数据没有负数对冲记录')
    for (const offset of offsets) release(context.book, offset)
  }),
} satisfies Actions

/** One that belongs to a document stays with it, and sets nothing off any more. */
function release(book: Book, offset: StoredRecord<(typeof creditOffset)['shape']>): void {
  if (offset.owner_id) book.patch(creditOffset, offset.id, { is_automatic: 0, settled_list: [] })
  else book.unrestricted.remove(creditOffset, offset.id)
}
