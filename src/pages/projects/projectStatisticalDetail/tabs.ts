import { EmployeeServiceUrl, StockServiceUrl } from '@/shared/services'
import { debtSideCodes } from '@/shared/debts'
import { type ProjectFigureBasis, projectFigureBases } from '@/shared/profit'
import { claimStatuses } from '@/shared/claims'
import { payStatuses, wageLineStatuses } from '@/shared/wages'
import type { LedgerTab } from '@/components/ledger/ledger.vue'
import BadItem from '@/components/listItems/badItem.vue'
import CommissionItem from '@/components/listItems/commissionItem.vue'
import DeclareItem from '@/components/listItems/declareItem.vue'
import IncomeItem from '@/components/listItems/incomeItem.vue'
import InotherItem from '@/components/listItems/inotherItem.vue'
import JjwageItem from '@/components/listItems/jjwageItem.vue'
import JswageItem from '@/components/listItems/jswageItem.vue'
import OutotherItem from '@/components/listItems/outotherItem.vue'
import PayItem from '@/components/listItems/payItem.vue'
import ReceivableItem from '@/components/listItems/receivableItem.vue'
import SpendItem from '@/components/listItems/spendItem.vue'
import WageItem from '@/components/listItems/wageItem.vue'
import type { PageName } from '@/shell/pages'

/** A total: its label, and the reply's field with the amount. */
type Sum = [label: string, field: string]

/** A tab with one kind of a project's records. */
export interface Tab extends LedgerTab {
  fields?: Record<string, number>
  /** Total of the records; for tabs that differ, one for each basis. */
  sum: Sum | Record<ProjectFigureBasis, Sum>
  /** The total comes from the project's reply, not from that of the list. */
  sumOf?: 'project'
  /** Label of the total if the list couldn't be loaded. */
  unknownSum?: string
  /** The form for a new record. */
  add?: PageName
  /** The tab shows only if stock movements without an order count ('inOut'), or on the basis of the deal ('deal'). */
  only?: 'inOut' | 'deal'
}

const billSort: Tab['sort'] = { field: 'sort', states: [0, 2, 1], codes: { 1: 2, 2: 3 } }
const debtSort: Tab['sort'] = { field: 'sort_order', states: [0, 1, 2], codes: { 1: 4, 2: 2 } }

export const projectTabs: Tab[] = [
  {
    title: '收入',
    action: 'GetIncomeList',
    rows: 'IncomeList',
    row: IncomeItem,
    prop: 'incomeInfo',
    sum: ['收入总额', 'TotalMoney'],
    sort: billSort,
    add: 'addIncomeBill',
  },
  {
    title: '支出',
    action: 'GetExpenditureList',
    rows: 'ExpenditureList',
    row: SpendItem,
    prop: 'spendInfo',
    sum: ['支出总额', 'TotalMoney'],
    sort: billSort,
    add: 'addSpendBill',
  },
  {
    title: '应收',
    action: 'GetReceivableList',
    rows: 'ReceivableList',
    row: ReceivableItem,
    sum: {
      [projectFigureBases.deal]: ['应收总额', 'total_amount'],
      [projectFigureBases.payment]: ['应收余额', 'balance_amount'],
    },
    unknownSum: '应收总额',
    sort: debtSort,
    add: 'addReceivableBill',
  },
  {
    title: '应付',
    action: 'GetPayableList',
    rows: 'PayableList',
    row: PayItem,
    sum: {
      [projectFigureBases.deal]: ['应付总额', 'total_amount'],
      [projectFigureBases.payment]: ['应付余额', 'balance_amount'],
    },
    sort: debtSort,
    add: 'addPayBill',
  },
  {
    title: '入库',
    service: StockServiceUrl,
    action: 'GetInboundList',
    rows: 'InboundList',
    row: InotherItem,
    sum: ['其它入库总额', 'total_amount'],
    only: 'inOut',
  },
  {
    title: '出库',
    service: StockServiceUrl,
    action: 'GetOutboundList',
    rows: 'OutboundList',
    row: OutotherItem,
    sum: ['其它出库总额', 'total_amount'],
    only: 'inOut',
  },
  {
    title: '工资',
    service: EmployeeServiceUrl,
    action: 'GetPayrollDetailList',
    rows: 'PayrollList',
    fields: { pay_status: payStatuses.unpaid },
    row: WageItem,
    sum: ['待发放工资总额', 'total_amount'],
  },
  {
    title: '报销',
    service: EmployeeServiceUrl,
    action: 'GetReimbursementList',
    rows: 'reimbursementList',
    fields: { status: claimStatuses.approvedUnpaid },
    row: DeclareItem,
    sum: ['待报销总额', 'total_amount'],
  },
  {
    title: '提成',
    service: StockServiceUrl,
    action: 'GetCommissionToPayList',
    rows: 'CommissionList',
    fields: { pay_status: payStatuses.unpaid },
    row: CommissionItem,
    sum: ['待提成总额', 'total_amount'],
  },
  {
    title: '计时工资',
    service: EmployeeServiceUrl,
    action: 'GetTimeworkListByUserId',
    rows: 'TimeworkList',
    fields: { status: wageLineStatuses.notOnPayroll },
    row: JswageItem,
    sum: ['未关联计时总额', 'total_payroll_timework'],
    sumOf: 'project',
  },
  {
    title: '计件工资',
    service: EmployeeServiceUrl,
    action: 'GetPieceworkListByUserId',
    rows: 'PieceworkList',
    fields: { status: wageLineStatuses.notOnPayroll },
    row: JjwageItem,
    sum: ['未关联计件总额', 'total_payroll_peicework'],
    sumOf: 'project',
  },
  {
    title: '应收坏账',
    action: 'GetAccountBadList',
    rows: 'AccountBadList',
    fields: { bad_type: debtSideCodes.receivable },
    row: BadItem,
    sum: ['应收坏账总额', 'receivable_bad_amount'],
    sumOf: 'project',
    only: 'deal',
    ignoresDateRange: true,
  },
  {
    title: '应付坏账',
    action: 'GetAccountBadList',
    rows: 'AccountBadList',
    fields: { bad_type: debtSideCodes.payable },
    row: BadItem,
    sum: ['应付坏账总额', 'payable_bad_amount'],
    sumOf: 'project',
    only: 'deal',
    ignoresDateRange: true,
  },
]
