import { type PageName, openPage } from '@/shell/pages'

// Which page shows a record, by the name that the service has for its kind.

type Code = number | string
type Shown = readonly [page: PageName, idField: string, query?: Readonly<Record<string, Code>>]

/** The page, the name under which it takes the record's id, and which sort of record it shows unless it is told. */
const pages = {
  transfer: ['transferPayTypeDetail', 'id'],
  counterparty: ['customerDetail', 'id'],
  subUnit: ['secondCustomerDetail', 'projectId'],
  project: ['projectDetail', 'id'],
  employee: ['workerDetail', 'id'],

  income: ['billDetail', 'id', { bill_type: 0 }],
  expenditure: ['billDetail', 'id', { bill_type: 1 }],
  receivable: ['rapBillDetail', 'id', { billType: 0 }],
  payable: ['rapBillDetail', 'id', { billType: 1 }],
  accountBad: ['badInfoDetail', 'badId'],
  prereceivable: ['advanceDetail', 'prereceivableId'],
  prepayable: ['prepayDetail', 'prepayableId'],
  investment: ['investmentBillDetail', 'id', { bill_type: 0 }],
  dividend: ['investmentBillDetail', 'id', { bill_type: 1 }],
  reimbursement: ['declareDetail', 'id'],
  loan: ['workerLoanDetail', 'id', { come_loan_type: 1 }],
  pettyCash: ['workerLoanDetail', 'id', { come_loan_type: 2 }],
  fundApply: ['auditWorkerLoanDetail', 'id', { come_loan_type: 1 }],

  product: ['erpGoodsDetail', 'productId'],
  sales: ['erpSalesOrderDetail', 'id', { op_type: 1 }],
  purchase: ['erpPurchaseOrderDetail', 'id', { op_type: 1 }],
  salesContract: ['agreementDetail', 'contractId', { contract_type: 1 }],
  purchaseContract: ['agreementDetail', 'contractId', { contract_type: 2 }],
  invoice: ['invoiceDetail', 'id', { invoice_type: 1, status: 1 }],
  inbound: ['erpOtherOrderDetail', 'id', { op_type: 1 }],
  outbound: ['erpOtherOrderDetail', 'id', { op_type: 2 }],
  stockTake: ['erpGoodsTakeDetail', 'id'],
  allocation: ['erpGoodsTransferDetail', 'id'],

  task: ['mrpTaskDetail', 'task_id'],
  outTask: ['mrpOutTaskDetail', 'task_id'],
  quickTask: ['mrpFastTaskDetail', 'task_id'],
  // A task that hasn't begun shows on a page of its own, where it is approved.
  taskPlan: ['mrpTaskInfoDetail', 'task_id'],
  outTaskPlan: ['mrpOutTaskInfoDetail', 'task_id'],
  pieceworkSheet: ['mrpTaskWageDetail', 'piecework_id'],
  timeworkSheet: ['mrpTaskTimeWageDetail', 'timework_id'],

  member: ['memberDetail', 'memberId'],
  memberBalance: ['memberBalanceDetail', 'accountId'],
  memberCredit: ['memberCreditDetail', 'integralId'],
  package: ['memberPackageDetail', 'productId'],
  packageUse: ['memberPackageConsumeDetail', 'consume_id'],

  workflowInstance: ['workflowDetail', 'reportId'],
  report: ['reportDetail', 'reportId'],
  reminder: ['editorTask', 'id'],
  asset: ['assetDetail', 'id'],
  punch: ['outClockDetail', 'punch_id'],
  punchPlace: ['outClockAddressDetail', 'address_id'],
  feedback: ['opinionDetail', 'feedback_id'],
} as const satisfies Record<string, Shown>

export type RecordKind = keyof typeof pages

// Pages that serve both sides know these by the code of their side.
export const billKinds = ['income', 'expenditure'] as const
export const debtKinds = ['receivable', 'payable'] as const
export const contractKinds = { 1: 'salesContract', 2: 'purchaseContract' } as const

/** What the pages of some kinds are told about the sort of a record. */
export type Sort = {
  [Name in 'op_type' | 'invoice_type' | 'status' | 'come_loan_type']?: Code
}

/**
 * Opens the page that shows a record: `openRecord('income', id)`. Where a kind has several sorts, the page is told which:
 * `openRecord('sales', id, { op_type })`, 2 for a return.
 */
export function openRecord(kind: RecordKind, id: Code, sort?: Sort): void {
  const [page, idField, query]: Shown = pages[kind]
  openPage(page, { ...query, ...sort, [idField]: id })
}
