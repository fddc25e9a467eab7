import { auditStatuses } from '../../../src/shared/approvals'
import { loanTypes, transferStatuses } from '../../../src/shared/loans'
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

const moduleOf = (fund_type: unknown) =>
  Number(fund_type) === loanTypes.loan ? 'loan_list' : 'petty_cash_list'

const auditStatusTexts = ['', '待审核', '审核驳回', '审核通过']
const transferStatusTexts = ['', '待转账', '待确认接收', '已确认接收']
const transferStatusFilters: Record<string, object> = {
  [transferStatuses.toTransfer]: { transferred: 0 },
  [transferStatuses.toConfirm]: { transferred: { from: 1 }, is_received: 0 },
  [transferStatuses.confirmed]: { transferred: { from: 1 }, is_received: 1 },
}

/** Returns whether an approved request was paid, and whether the employee has confirmed it. 0 for other requests. */
function getTransferStatus({ audit_status, transferred, is_received }: FundApply) {
  if (audit_status !== auditStatuses.approved) return 0
  if (!transferred) return transferStatuses.toTransfer
  return is_received ? transferStatuses.confirmed : transferStatuses.toConfirm
}

function toFundRequestReply(request: FundApply) {
  const { audit_status } = request
  const receive_status = getTransferStatus(request)
  return {
    ...toReply(fundApply, request),
    status: audit_status,
    status_cn: auditStatusTexts[audit_status],
    receive_status,
    receive_status_cn: transferStatusTexts[receive_status],
  }
}

function listFundRequests(fields: RequestFields, { book }: Context) {
  const { fund_type, status, receive_status = '' } = fields
  const transferFilter = transferStatusFilters[receive_status]
  // Only approved requests are paid out.
  const possibleStatuses = transferFilter
    ? [auditStatuses.approved]
    : [auditStatuses.pending, auditStatuses.rejected, auditStatuses.approved]
  const audit_status = possibleStatuses.filter((each) => !Number(status) || each === Number(status))
  const where = { fund_type: fund_type || 0, audit_status, ...transferFilter }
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
    const request = book.find(fundApply, applyId, { includeDeleted: true })
    const module = moduleOf(request?.fund_type)
    // The creator and the approvers of a request can see it without the right.
    if (!request || !book.isInvolved(request, user.id)) requireRight(`${module}.view`)
    if (!request) refuse('数据不存在或已被删除')

    const { id, audit_status, transferred, is_recyclebin } = request
    // The loan or petty cash that was paid out for the request, if the user may open it.
    const payout = [loan, pettyCash]
      .flatMap((kind) => book.all(kind, { where: { relation_id: id } }).map((record) => ({ kind, record })))
      .find(({ kind, record }) => canOpen(context, kind, record))
    const canTransfer =
      audit_status === auditStatuses.approved && !transferred && !is_recyclebin && hasRight(`${module}.add`)
    return {
      FundApplyInfo: {
        ...toFundRequestReply(request),
        ...approvalTrail(book.approval(fundApply, id)),
        loan_id: payout?.record.id ?? 0,
        action_list: {
          ...allowedActions(book, fundApply, request, hasRight, module),
          transfer: canTransfer ? '1' : '0',
        },
      },
    }
  }),

  ...approvalActions(fundApply, 'applyId', { audit: 'AuditFundApply' }),

  DeleteFundApply: actionWithRight(
    ({ applyId }, { book }) =>
      `${moduleOf(book.find(fundApply, applyId, { includeDeleted: true })?.fund_type)}.delete`,
    ({ applyId }, { book }) => book.remove(fundApply, applyId),
  ),
} satisfies Actions
