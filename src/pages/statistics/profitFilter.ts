import { companyOptions } from '@/common/companyCache'
import type { Fields } from '@/common/serviceClient'
import { useResultFields, onShow, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

// What the three profit reports count. Each has a filter of its own as long as it is open, and hands it to the filter page
// under one key of the storage.

/** The categories of which some may count: ids joined by commas, "-1" for all, '' for none. */
export const categoryLists = [
  'incometype_ids',
  'expendituretype_ids',
  'receivabletype_ids',
  'payabletype_ids',
  'reimbursement_ids',
] as const
/** "1" where it counts, in the order in which requests have them. */
const switches = ['payroll', 'commission', 'inbound', 'outbound', 'piecework', 'timework'] as const

const given = ['project_id', 'payee_id', 'start_time', 'end_time', ...categoryLists, ...switches] as const
export type CategoryList = (typeof categoryLists)[number]
export type Switch = (typeof switches)[number]
export type ProfitFilter = Record<(typeof given)[number] | 'project_name' | 'payee_name', string | number>

const filterOf = (lists: string, counts: string): ProfitFilter => ({
  project_id: '',
  project_name: '',
  payee_id: '',
  payee_name: '',
  start_time: '',
  end_time: '',
  ...(Object.fromEntries(categoryLists.map((name) => [name, lists])) as Record<CategoryList, string>),
  ...(Object.fromEntries(switches.map((name) => [name, counts])) as Record<Switch, string>),
})
/** What a report starts with counts everything; what counts nothing is filled by the filter page. */
const everything = () => filterOf('-1', '1')
export const nothing = () => filterOf('', '')

/** What a profit report counts as it opens: everything, by the company's own basis. */
export const newProfit = () => ({
  basis: Number(companyOptions().profit_statistics_mode) === 2 ? 2 : 1,
  filter: everything(),
})

export type ProfitCriteria = ReturnType<typeof newProfit>

/** The same as a request's fields: what is not chosen is left out. */
export const profitFields = ({ basis, filter }: ProfitCriteria): Fields => ({
  profit_statistics_mode: basis,
  ...Object.fromEntries(given.flatMap((name) => (filter[name] ? [[name, filter[name]]] : []))),
})

const key = 'statisticSelectData'
/** The filter that a report has handed to its filter page. */
export const handedFilter = () => storage.get(key, everything())

/** Opens the filter page for a report, and counts anew with what that has handed back. */
export function useProfitFilter(count: (filter: ProfitFilter) => unknown) {
  const handed = useResultFields({ [key]: everything(), updateSou: 0 })
  onShow(() => {
    if (Number(handed.updateSou) !== 1) return
    handed.updateSou = 0
    void count({ ...handed[key] })
  })
  return (filter: ProfitFilter) => {
    storage.set(key, filter)
    openPage('statisticSearchDetail')
  }
}
