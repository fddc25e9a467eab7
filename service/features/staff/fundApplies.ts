import {
  type Actions,
  type Context,
  approvalActions,
  signedInAction,
  actionWithRight,
  canOpen,
} from '../../actions'
import { type RequestFields, allowedActions, refuse, toReply, approvalTrail, formatAmount } from '../../core'
import { type FundApply, fundApply, loan, pettyCash } from '../../records/money/loans'

// What the staff apply for in their own program: loans and petty cash. Here it is granted and handed over.

const moduleOf = (fund_type: unknown) => (Number(fund_type) === 1 ? 'loan_list' : 'petty_cash_list')

const statuses = ['', '待审核', '审核驳回', '审核通过']
/** How far the money has come, once it was granted. */
const handOver = ['', '待转账', '待确认接收', '已确认接收']
const received: Record<string, object> = {
  1: { transferred: 0 },
  2: { transferred: { from: 1 }, is_received: 0 },
  3: { transferred: { from: 1 }, is_received: 1 },
}

function shownApply(apply: FundApply) {
  const { audit_status, transferred, is_received } = apply
  const receive_status = audit_status !== 3 ? 0 : !transferred ? 1 : is_received ? 3 : 2
  return {
    ...toReply(fundApply, apply),
    status: audit_status,
    status_cn: statuses[audit_status],
    receive_status,
    receive_status_cn: handOver[receive_status],
  }
}

function list(fields: RequestFields, { book }: Context) {
  const { fund_type, status, receive_status = '' } = fields
  const granted = received[receive_status]
  const audit_status = (granted ? [3] : [1, 2, 3]).filter(
    (each) => !Number(status) || each === Number(status),
  )
  const where = { fund_type: fund_type || 0, audit_status, ...granted }
  const { rows, count, awaiting, money } = book.list(fundApply, { where, page: fields, sum: ['money'] })
  return {
    FundApplyList: rows.map(shownApply),
    RecordCount: count,
    TotalMoney: formatAmount(money),
    UnAuditCount: awaiting,
  }
}

export const FinanceService = {
  GetFundApplyList: actionWithRight(({ fund_type }) => `${moduleOf(fund_type)}.show`, list),

  // Who may see it follows from the record.
  GetFundApplyInfo: signedInAction(({ applyId }, context) => {
    const { book, hasRight, requireRight, user } = context
    const apply = book.find(fundApply, applyId, true)
    const module = moduleOf(apply?.fund_type)
    if (!apply || !book.isInvolved(apply, user.id)) requireRight(`${module}.view`)
    if (!apply) refuse('数据不存在或已被删除')
    const { id, audit_status, transferred, is_recyclebin } = apply
    const made = [loan, pettyCash]
      .flatMap((kind) => book.all(kind, { where: { relation_id: id } }).map((record) => ({ kind, record })))
      .find(({ kind, record }) => canOpen(context, kind, record))
    const open = audit_status === 3 && !transferred && !is_recyclebin && hasRight(`${module}.add`)
    return {
      FundApplyInfo: {
        ...shownApply(apply),
        ...approvalTrail(book.approval(fundApply, id)),
        loan_id: made?.record.id ?? 0,
        action_list: {
          ...allowedActions(book, fundApply, apply, hasRight, module),
          transfer: open ? '1' : '0',
        },
      },
    }
  }),

  ...approvalActions(fundApply, 'applyId', { audit: 'AuditFundApply' }),

  DeleteFundApply: signedInAction(({ applyId }, { book, requireRight }) => {
    const apply = book.get(fundApply, applyId)
    requireRight(`${moduleOf(apply.fund_type)}.delete`)
    book.remove(fundApply, apply.id)
  }),
} satisfies Actions
