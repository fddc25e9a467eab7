import { profitModes } from '@/shared/profit'
import { companyOptions } from '@/common/companyCache'
import type { Fields } from '@/common/serviceClient'
import { useResultFields, onShow, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

// The filter of the three profit reports. Each report has its own filter while it is open. It passes the filter to the
// filter page through the storage.

/** Fields with selected categories: ids joined by commas, "-1" for all, '' for none. */
export const categoryLists = [
  'incometype_ids',
  'expendituretype_ids',
  'receivabletype_ids',
  'payabletype_ids',
  'reimbursement_ids',
] as const
/** Fields that are "1" if these amounts count. */
const switches = ['payroll', 'commission', 'inbound', 'outbound', 'piecework', 'timework'] as const

const requestFieldNames = [
  'project_id',
  'payee_id',
  'start_time',
  'end_time',
  ...categoryLists,
  ...switches,
] as const
export type CategoryList = (typeof categoryLists)[number]
export type Switch = (typeof switches)[number]
export type ProfitFilter = Record<
  (typeof requestFieldNames)[number] | 'project_name' | 'payee_name',
  string | number
>

const createFilter = (categoryIds: string, switchValue: string): ProfitFilter => ({
  project_id: '',
  project_name: '',
  payee_id: '',
  payee_name: '',
  start_time: '',
  end_time: '',
  ...(Object.fromEntries(categoryLists.map((name) => [name, categoryIds])) as Record<CategoryList, string>),
  ...(Object.fromEntries(switches.map((name) => [name, switchValue])) as Record<Switch, string>),
})
/** A filter that includes everything. Reports start with it. */
const fullProfitFilter = () => createFilter('-1', '1')
/** Returns a filter that includes nothing. The filter page fills it. */
export const emptyProfitFilter = () => createFilter('', '')

/** Returns the criteria with which a profit report opens: no filter, and the company's setting for accrual or cash basis. */
export const initialProfitCriteria = () => ({
  basis:
    Number(companyOptions().profit_statistics_mode) === profitModes.cash
      ? profitModes.cash
      : profitModes.accrual,
  filter: fullProfitFilter(),
})

export type ProfitCriteria = ReturnType<typeof initialProfitCriteria>

/** Converts the criteria of a profit report to request fields. Leaves out empty filter fields. */
export const profitRequestFields = ({ basis, filter }: ProfitCriteria): Fields => ({
  profit_statistics_mode: basis,
  ...Object.fromEntries(requestFieldNames.flatMap((name) => (filter[name] ? [[name, filter[name]]] : []))),
})

const storageKey = 'statisticSelectData'
/** Returns the filter that a report has passed to the filter page. */
export const storedProfitFilter = () => storage.get(storageKey, fullProfitFilter())

/**
 * Returns a function `(filter)` that opens the filter page of a profit report. `reload` is called with the new filter when
 * the user submits that page.
 */
export function useProfitFilterPage(reload: (filter: ProfitFilter) => unknown) {
  const result = useResultFields({ [storageKey]: fullProfitFilter(), updateSou: 0 })
  onShow(() => {
    const isSubmitted = Number(result.updateSou) === 1
    if (!isSubmitted) return
    result.updateSou = 0
    void reload({ ...result[storageKey] })
  })
  return (filter: ProfitFilter) => {
    storage.set(storageKey, filter)
    openPage('statisticSearchDetail')
  }
}
