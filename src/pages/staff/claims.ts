import type { Fields } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import { auditStatuses } from '@/shared/approvals'
import { claimStatuses } from '@/shared/claims'
import { filterMenu } from '@/components/filters/filterMenu'
import type { ListRecord } from '@/components/listItems/listItem'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'

// Options for the approval status and the payment status of expense claims, and the list of claims.
export const approvalStatusOptions: [number, string][] = [
  [auditStatuses.pending, '待审核'],
  [auditStatuses.rejected, '报销驳回'],
  [auditStatuses.approved, '同意报销'],
]
export const paymentStatusOptions: [number, string][] = [
  [claimStatuses.toPay, '待报销'],
  [claimStatuses.paymentInApproval, '报销审核中'],
  [claimStatuses.rejected, '报销驳回'],
  [claimStatuses.paid, '已报销'],
]

export const claimFilterMenus = [
  filterMenu('审核状态', 'audit_status', [-1, '审核状态'], ...approvalStatusOptions),
  filterMenu('报销状态', 'status', [-1, '报销状态'], ...paymentStatusOptions),
  filterMenu('默认排序', 'sort_order', [-1, '默认排序'], [1, '录入时间'], [2, '账单时间']),
]

/** Type of expense claims (`data_type`), sent when they are listed or saved. There is only one. */
export const claimDataType = 1

/** Loads a paged list of expense claims. `filter` returns the request fields that filter the list. */
export const useClaimList = (filter: () => Fields, options: Partial<ListOptions<ListRecord>>) =>
  usePagedList({
    service: EmployeeServiceUrl,
    action: 'GetReimbursementList',
    rows: 'reimbursementList',
    fields: () => ({ data_type: claimDataType, ...filter() }),
    refused: { state: 'nodata' },
    ...options,
  })
