import { reactive, ref } from 'vue'
import { callService, type Reply, silent } from '@/common/serviceClient'
import { EmployeeServiceUrl, FinanceServiceUrl, StockServiceUrl } from '@/shared/services'
import { filterRequestFields, filterMenu } from '@/components/filters/filterMenu'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { emptyPickerFields } from '@/components/rows/recordPickers'

/** A line of the purchase list: goods to be bought. */
export interface PurchaseListLine {
  id: number
  product_id: number
  product_name: string
  product_type: number
  spec: string
  unit: string
  allow_decimal: number
  quantity: number
  /** The parts of `quantity` that are bought, and not bought yet. Only the local service sends them. */
  bought_quantity?: number
  waiting_quantity?: number
  purchase_price: number | string
  /** Stock in all warehouses, in the line's unit. */
  stock_count: number
  remark: string
  payee_id: number
  payee_name: string
  project_name: string
  employee_name: string
  department_name: string
  /** A code from `purchaseLineStatuses`. */
  status: number
  status_cn: string
  /** Kind of record that has bought the goods, or the last part of them: a code from `purchaseSources`. */
  relation_type: number
  /** Id of that record, or 0 if the user can't open it. */
  purchase_id: number
}

/**
 * Loads the purchase list, which contains the goods to be bought.
 * - `status()` returns which goods to load: a code from `purchaseLineStatuses`.
 * - `options`: further options for `usePagedList`.
 * Result:
 * - `list`: the list for `<PagedList>`. Call `list.load()` after a filter or the search text has changed.
 * - `menus` and `selectedOptions`: the filter menus, and the values selected in them
 * - `search.keyword`: the search text
 */
export function usePurchaseList(status: () => number, options: Partial<ListOptions<PurchaseListLine>> = {}) {
  const selectedOptions = reactive<Record<string, number | string>>({})
  const search = reactive({ keyword: '' })
  const menus = ref([
    filterMenu('来往单位', 'payee_id', [-1, '全部单位']),
    filterMenu('员工', 'employee_id', [-1, '全部员工']),
    filterMenu('部门', 'department_id', [-1, '全部部门']),
  ])
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'GetPurchaseBillList',
    rows: 'PurchaseBillList',
    fields: () => ({
      keyword: search.keyword || undefined,
      ...filterRequestFields(menus.value, selectedOptions),
      status: status(),
    }),
    flags: ['sync_goods', 'update_purchase_list'], // a purchase that changes takes lines, or frees them
    ...options,
  })

  /** Adds the records of a reply to the options of a menu. `menuIndex` is its position in `menus`. */
  async function addOptions(
    menuIndex: number,
    request: Promise<Reply | null>,
    { listField, nameField }: { listField: string; nameField: string },
  ) {
    const records = ((await request)?.[listField] || []) as Reply[]
    const [group] = menus.value[menuIndex]!.groups
    group!.options.push(...records.map((record) => ({ value: record.id, label: record[nameField] })))
  }
  const firstPage = { pageSize: 100, pageIndex: 1 }
  const customers = callService(FinanceServiceUrl, 'GetCustomerList', { ...firstPage, add_type: '' }, silent)
  const employees = callService(EmployeeServiceUrl, 'GetEmployeeList', firstPage)
  const departments = callService(EmployeeServiceUrl, 'GetDepartmentList', firstPage, silent)
  void addOptions(0, customers, { listField: 'CustomerList', nameField: 'customer_name' })
  void addOptions(1, employees, { listField: 'EmployeeList', nameField: 'real_name' })
  void addOptions(2, departments, { listField: 'DepartmentList', nameField: 'department_name' })
  return { selectedOptions, search, menus, list }
}

/** Returns how much of a line is left to buy, in its unit. */
export const quantityToBuy = ({ waiting_quantity, quantity }: PurchaseListLine) =>
  waiting_quantity ?? quantity

/** Returns the empty picker fields for what goods are bought for: supplier, project, employee and department. */
export const emptyPurposeFields = () => emptyPickerFields('payee', 'project', 'employee', 'department')

/** Returns texts that say for whom the goods are bought, such as "项目:…": counterparty, project, employee, department. */
export const purposeTexts = ({
  payee_name,
  project_name,
  employee_name,
  department_name,
}: PurchaseListLine) =>
  (
    [
      ['来往单位', payee_name],
      ['项目', project_name],
      ['员工', employee_name],
      ['部门', department_name],
    ] as const
  )
    .filter(([, name]) => name)
    .map(([label, name]) => `${label}:${name}`)
