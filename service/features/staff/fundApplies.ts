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

// Fund requests: employees apply in the employee app for a loan or petty cash. Here they are approved and paid out.

const moduleOf = (fund_type: unknown) => (Number(fund_type) === 1 ? 'loan_list' : 'petty_cash_list')

const statuses = ['', '待审核', '审核驳回', '审核通过']
/** Payment status of an approved request. */
const receiveStatuses = ['', '待转账', '待确认接收', '已确认接收']
const receiveFilters: Record<string, object> = {
  1: { transferred: 0 },
  2: { transferred: { from: 1 }, is_received: 0 },
  3: { transferred: { from: 1 }, is_received: 1 },
}

function toFundRequestReply(request: FundApply) {
  const { audit_status, transferred, is_received } = request
  const receive_status = audit_status !== 3 ? 0 : !transferred ? 1 : is_received ? 3 : 2
  return {
    ...toReply(fundApply, request),
    status: audit_status,
    status_cn: statuses[audit_status],
    receive_status,
    receive_status_cn: receiveStatuses[receive_status],
  }
}

function listFundRequests(fields: RequestFields, { book }: Context) {
  const { fund_type, status, receive_status = '' } = fields
  const receiveFilter = receiveFilters[receive_status]
  const audit_status = (receiveFilter ? [3] : [1, 2, 3]).filter(
    (each) => !Number(status) || each === Number(status),
  )
  const where = { fund_type: fund_type || 0, audit_status, ...receiveFilter }
  const { rows, count, awaiting, money } = book.list(fundApply, { where, page: fields, sum: ['money'] })
  return {
    FundApplyList: rows.map(toFundRequestReply),
    RecordCount: count,
    TotalMoney: formatAmount(money),
    UnAuditCount: awaiting,
  }
}

export const FinanceService = {
  GetFundApplyList: actionWithRight(({ fund_type }) => `${moduleOf(fund_type)}.show`, listFundRequests),

  // The right depends on the type of the request.
  GetFundApplyInfo: signedInAction(({ applyId }, context) => {
    const { book, hasRight, requireRight, user } = context
    const request = book.find(fundApply, applyId, true)
    const module = moduleOf(request?.fund_type)
    if (!request || !book.isInvolved(request, user.id)) requireRight(`${module}.view`)
    if (!request) refuse('数据不存在或已被删除')
    const { id, audit_status, transferred, is_recyclebin } = request
    const loanRecord = [loan, pettyCash]
      .flatMap((kind) => book.all(kind, { where: { relation_id: id } }).map((record) => ({ kind, record })))
      .find(({ kind, record }) => canOpen(context, kind, record))
    const canTransfer = audit_status === 3 && !transferred && !is_recyclebin && hasRight(`${module}.add`)
    return {
      FundApplyInfo: {
        ...toFundRequestReply(request),
        ...approvalTrail(book.approval(fundApply, id)),
        loan_id: loanRecord?.record.id ?? 0,
        action_list: {
          ...allowedActions(book, fundApply, request, hasRight, module),
          transfer: canTransfer ? '1' : '0',
        },
      },
    }
  }),

  ...approvalActions(fundApply, 'applyId', { audit: 'AuditFundApply' }),

  DeleteFundApply: signedInAction(({ applyId }, { book, requireRight }) => {
    const request = book.get(fundApply, applyId)
    requireRight(`${moduleOf(request.fund_type)}.delete`)
    book.remove(fundApply, request.id)
  }),
} satisfies Actions
