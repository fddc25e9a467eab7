import { reactive, ref } from 'vue'
import { callService, type Reply } from '@/common/serviceClient'
import { EmployeeServiceUrl, FinanceServiceUrl, StockServiceUrl } from '@/shared/services'
import { chosenIn, menu } from '@/components/filters/menu'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { unchosen } from '@/components/rows/records'

/** A line of the purchase list. */
export interface WantedGoods {
  id: number
  product_id: number
  product_name: string
  product_type: number
  spec: string
  unit: string
  allow_decimal: number
  quantity: number
  purchase_price: number
  /** In its unit, in all warehouses. */
  stock_count: number
  remark: string
  payee_id: number
  payee_name: string
  project_name: string
  employee_name: string
  department_name: string
  /** 1 still to be bought, 2 bought. */
  status: number
  status_cn: string
  /** What has bought it: 1 a purchase, else a contract. */
  relation_type: number
  /** 0 where its user may not open it. */
  purchase_id: number
}

/** What the company means to buy, narrowed by supplier, employee and department, and by words. */
export function useWantedGoods(status: () => number, options: Partial<ListOptions<WantedGoods>> = {}) {
  const answers = reactive<Record<string, number | string>>({})
  const search = reactive({ keyword: '' })
  const menus = ref([
    menu('来往单位', 'payee_id', [-1, '全部单位']),
    menu('员工', 'employee_id', [-1, '全部员工']),
    menu('部门', 'department_id', [-1, '全部部门']),
  ])
  const list = usePagedList({
    service: StockServiceUrl,
    action: 'GetPurchaseBillList',
    rows: 'PurchaseBillList',
    fields: () => ({
      keyword: search.keyword || undefined,
      ...chosenIn(menus.value, answers),
      status: status(),
    }),
    flags: ['sync_goods', 'update_purchase_list'], // a purchase that changes takes lines, or frees them
    ...options,
  })

  async function fill(place: number, asked: Promise<Reply | null>, rows: string, name: string) {
    const found = ((await asked)?.[rows] || []) as Reply[]
    const [group] = menus.value[place]!.groups
    group!.options.push(...found.map((each) => ({ value: each.id, label: each[name] })))
  }
  const some = { pageSize: 100, pageIndex: 1 }
  const silent = { refused: 'silent', failed: 'silent' } as const
  const customers = callService(FinanceServiceUrl, 'GetCustomerList', { ...some, add_type: '' }, silent)
  void fill(0, customers, 'CustomerList', 'customer_name')
  void fill(1, callService(EmployeeServiceUrl, 'GetEmployeeList', some), 'EmployeeList', 'real_name')
  void fill(
    2,
    callService(EmployeeServiceUrl, 'GetDepartmentList', some, silent),
    'DepartmentList',
    'department_name',
  )
  return { answers, search, menus, list, reload: () => list.load({ overlay: true }) }
}

/** The fields that say whom and what goods are meant for, as nobody has chosen them yet. */
export const noneMeant = () => unchosen('', 'payee', 'project', 'employee', 'department')

/** The same of a line, as far as it says. */
export const meantFor = ({ payee_name, project_name, employee_name, department_name }: WantedGoods) =>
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
