import type { Fields } from '@/common/serviceClient'
import { EmployeeServiceUrl } from '@/shared/services'
import { menu } from '@/components/filters/menu'
import type { ListRecord } from '@/components/listItems/listItem'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'

// How far a claim has come: what its approvers say of it, and whether its money has been paid.
export const auditStates: [number, string][] = [
  [1, '待审核'],
  [2, '报销驳回'],
  [3, '同意报销'],
]
export const payStates: [number, string][] = [
  [0, '待报销'],
  [1, '报销审核中'],
  [2, '报销驳回'],
  [3, '已报销'],
]

export const claimMenus = [
  menu('审核状态', 'audit_status', [-1, '审核状态'], ...auditStates),
  menu('报销状态', 'status', [-1, '报销状态'], ...payStates),
  menu('默认排序', 'sort_order', [-1, '默认排序'], [1, '录入时间'], [2, '账单时间']),
]

/** The claims that meet the criteria, with what they come to. */
export const useClaims = (fields: () => Fields, options: Partial<ListOptions<ListRecord>>) =>
  usePagedList({
    service: EmployeeServiceUrl,
    action: 'GetReimbursementList',
    rows: 'reimbursementList',
    fields: () => ({ data_type: 1, ...fields() }),
    refused: { state: 'nodata' },
    ...options,
  })
