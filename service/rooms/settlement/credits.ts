import { needs, type Actions, type Context } from '../../actions'
import { refuse, type Book, type Request, type Stored } from '../../books'
import type { Standing } from '../../books/kind'
import type { DebtSide } from '../receivables/kinds'
import { creditOffset, sideOf } from './kinds'
import { chosenDebts, openDebts } from './openDebts'
import { shownDebts } from './receipts'

// A debt below 0, such as what a customer gets back for returned goods, is used up against what else that customer owes.

interface Wanted {
  /** The debt that comes first: that of the sale whose goods came back. */
  first?: number
  /** The document that the credit belongs to: the offset waits, stands and falls with it. */
  owner?: Standing
}

/** Sets a credit off against the open debts of its counterparty, as far as they go; what is left of it stands. */
export function setOffCredit(
  book: Book,
  side: DebtSide,
  credit_id: number,
  { first = 0, owner }: Wanted = {},
) {
  const { payee_id } = book.whole.get(side.kind, credit_id)
  const fields = {
    cancellation_type: side.bad_type,
    credit_id,
    payee_id,
    is_automatic: 1,
    first_id: first,
  }
  return owner ? book.own(owner, creditOffset, [fields])[0]! : book.save(creditOffset, fields)
}

const adding = ({ cancellation_type }: Request) => `${sideOf(cancellation_type).module}.add` as const

/** The credit that a request names, as its user sees it. */
function creditOf({ cancellation_type, data_id }: Request, { book }: Context) {
  const side = sideOf(cancellation_type)
  return { side, credit: book.get(side.kind, data_id) }
}

export const FinanceService: Actions = {
  GetMinusHGCancellation: needs(adding, (fields, context) => {
    const { side, credit } = creditOf(fields, context)
    const open = openDebts(context.book, side.ledger, credit.payee_id).filter((debt) => debt.open > 0)
    return { cancellation_list: shownDebts(context.book, side, open) }
  }),

  MinusHGCancellation: needs(adding, (fields, context) => {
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
  MinusHGRevoke: needs(adding, (fields, context) => {
    const { side, credit } = creditOf(fields, context)
    const where = { cancellation_type: side.bad_type, credit_id: credit.id }
    const offsets = context.book.whole.all(creditOffset, { where }).filter((each) => each.settled_list.length)
    if (!offsets.length) refuse('该数据没有负数对冲记录')
    for (const offset of offsets) release(context.book, offset)
  }),
}

/** One that belongs to a document stays with it, and sets nothing off any more. */
function release(book: Book, offset: Stored<(typeof creditOffset)['shape']>): void {
  if (offset.owner_id) book.patch(creditOffset, offset.id, { is_automatic: 0, settled_list: [] })
  else book.whole.remove(creditOffset, offset.id)
}
