import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, logOperation, refuse } from '../../core'
import { releaseFromOffsets } from '../../records/money/credits'
import { creditOffset, debtSideByCode } from '../../records/money/offsets'
import { parseSettledDebts, findOpenDebts } from '../../records/money/openDebts'
import { toOpenDebtRows } from './receipts'

const addRight = ({ cancellation_type }: RequestFields) =>
  `${debtSideByCode(cancellation_type).module}.add` as const

/** Finds the credit in a request. Refuses one that the user can't see. */
function findCredit({ cancellation_type, data_id }: RequestFields, { book }: Context) {
  const side = debtSideByCode(cancellation_type)
  return { side, credit: book.get(side.kind, data_id) }
}

export const FinanceService = {
  GetMinusHGCancellation: actionWithRight(addRight, (fields, context) => {
    const { side, credit } = findCredit(fields, context)
    const open = findOpenDebts(context.book, side.ledger, credit.payee_id).filter((debt) => debt.open > 0)
    return { cancellation_list: toOpenDebtRows(context.book, side, open) }
  }),

  MinusHGCancellation: actionWithRight(addRight, (fields, context) => {
    const { side, credit } = findCredit(fields, context)
    const settled_list = parseSettledDebts(fields.cancellation_ids, fields.cancellation_amount)
    if (!settled_list.length) refuse('对冲金额不能为0')
    const { id, payee_id } = credit
    context.book.save(creditOffset, {
      cancellation_type: side.bad_type,
      credit_id: id,
      payee_id,
      settled_list: settled_list.map(({ id, money }) => ({ id, money })),
    })
  }),

  /** Revokes the offsets of a credit. The credit and the other debts are then open again. */
  MinusHGRevoke: actionWithRight(addRight, (fields, context) => {
    const { credit } = findCredit(fields, context)
    if (!releaseFromOffsets(context.book, credit)) refuse('该数据没有负数对冲记录')
    logOperation(context.book, '撤销负数对冲', credit.payee_name)
  }),
} satisfies Actions
