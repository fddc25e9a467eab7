import { type PageName, openPage } from '@/shell/pages'

// The detail page of each kind of record. The kinds have the same names as in the service.

type Code = number | string
type DetailPage = readonly [page: PageName, idField: string, query?: Readonly<Record<string, Code>>]

/** By kind: the page, the name of its query parameter for the id, and further parameters with their default values. */
const detailPages = {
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
  // Tasks that haven't started have a page of their own, on which they are approved.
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
} as const satisfies Record<string, DetailPage>

export type RecordKind = keyof typeof detailPages

// Kinds for pages that serve both sides, such as income and expenses, by the code of the side.
export const billKinds = ['income', 'expenditure'] as const
export const debtKinds = ['receivable', 'payable'] as const
export const contractKinds = { 1: 'salesContract', 2: 'purchaseContract' } as const

/** Query parameters that tell a detail page which variant of a kind it shows, such as a sale or a return. */
export type RecordVariant = {
  [Name in 'op_type' | 'invoice_type' | 'status' | 'come_loan_type']?: Code
}

/**
 * Opens the detail page of a record: `openRecord('income', id)`. Kinds with several variants also need the variant:
 * `openRecord('sales', id, { op_type: 2 })` opens a return.
 */
export function openRecord(kind: RecordKind, id: Code, variant?: RecordVariant): void {
  const [page, idField, query]: DetailPage = detailPages[kind]
  openPage(page, { ...query, ...variant, [idField]: id })
}
