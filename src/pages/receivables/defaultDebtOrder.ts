import { dateSortFields, sortDirections } from '@/shared/settings'
import type { CompanyOptions } from '@/common/companyCache'

/**
 * Returns the company's default order for lists of debts, as the value of the request field `sort_order`:
 * - 1: latest entry first.
 * - 2: latest date first.
 * - 3: earliest entry first.
 * - 4: earliest date first.
 */
export function defaultDebtOrder({
  receivable_payable_sort_field,
  receivable_payable_sort_type,
}: CompanyOptions) {
  const newestFirst = Number(receivable_payable_sort_field) === dateSortFields.entryTime ? 1 : 2
  return Number(receivable_payable_sort_type) === sortDirections.ascending ? newestFirst + 2 : newestFirst
}
