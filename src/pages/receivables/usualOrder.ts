import type { CompanyOptions } from '@/common/companyCache'

/** The order in which the company wants its debts listed, as lists ask for it: by entry (1, 3) or by date (2, 4). */
export function usualOrder({ receivable_payable_sort_field, receivable_payable_sort_type }: CompanyOptions) {
  const newestFirst = Number(receivable_payable_sort_field) === 1 ? 1 : 2
  return Number(receivable_payable_sort_type) === 1 ? newestFirst + 2 : newestFirst
}
