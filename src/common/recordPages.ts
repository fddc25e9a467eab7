import { documentTypes, contractTypes } from '@/shared/documents'
import { loanTypes } from '@/shared/loans'
import { invoiceTypes } from '@/shared/invoices'
import { stockOrderTypes } from '@/shared/stock'
import { type PageName, openPage } from '@/shell/pages'

/** Income or expense bill (`bill_type` in page queries). */
export const billTypes = { income: 0, expense: 1 } as const
export type BillType = (typeof billTypes)[keyof typeof billTypes]

/** Receivable or payable (`billType` in page queries). Requests use `debtSideCodes`. */
export const debtTypes = { receivable: 0, payable: 1 } as const
export type DebtType = (typeof debtTypes)[keyof typeof debtTypes]

/** Investment or dividend (`bill_type` and `selectType` in page queries). */
export const equityTypes = { investment: 0, dividend: 1 } as const
export type EquityType = (typeof equityTypes)[keyof typeof equityTypes]

/** Whether the detail page of an invoice shows a pre-invoice (`status` in its query). */
export const invoicePageStatuses = { issued: 1, preInvoice: 4 } as const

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

  income: ['billDetail', 'id', { bill_type: billTypes.income }],
  expenditure: ['billDetail', 'id', { bill_type: billTypes.expense }],
  receivable: ['rapBillDetail', 'id', { billType: debtTypes.receivable }],
  payable: ['rapBillDetail', 'id', { billType: debtTypes.payable }],
  accountBad: ['badInfoDetail', 'badId'],
  prereceivable: ['advanceDetail', 'prereceivableId'],
  prepayable: ['prepayDetail', 'prepayableId'],
  investment: ['investmentBillDetail', 'id', { bill_type: equityTypes.investment }],
  dividend: ['investmentBillDetail', 'id', { bill_type: equityTypes.dividend }],
  reimbursement: ['declareDetail', 'id'],
  loan: ['workerLoanDetail', 'id', { come_loan_type: loanTypes.loan }],
  pettyCash: ['workerLoanDetail', 'id', { come_loan_type: loanTypes.pettyCash }],
  fundApply: ['auditWorkerLoanDetail', 'id', { come_loan_type: loanTypes.loan }],

  product: ['erpGoodsDetail', 'productId'],
  sales: ['erpSalesOrderDetail', 'id', { op_type: documentTypes.order }],
  purchase: ['erpPurchaseOrderDetail', 'id', { op_type: documentTypes.order }],
  salesContract: ['agreementDetail', 'contractId', { contract_type: contractTypes.sales }],
  purchaseContract: ['agreementDetail', 'contractId', { contract_type: contractTypes.purchase }],
  invoice: ['invoiceDetail', 'id', { invoice_type: invoiceTypes.output, status: invoicePageStatuses.issued }],
  inbound: ['erpOtherOrderDetail', 'id', { op_type: stockOrderTypes.inbound }],
  outbound: ['erpOtherOrderDetail', 'id', { op_type: stockOrderTypes.outbound }],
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
export const contractKinds = {
  [contractTypes.sales]: 'salesContract',
  [contractTypes.purchase]: 'purchaseContract',
} as const

/** Query parameters that tell a detail page which variant of a kind it shows, such as a sale or a return. */
export type RecordVariant = {
  [Name in 'op_type' | 'invoice_type' | 'status' | 'come_loan_type']?: Code
}

/**
 * Opens the detail page of a record: `openRecord('income', id)`. Kinds with several variants also need the variant:
 * `openRecord('sales', id, { op_type: documentTypes.return })` opens a return.
 */
export function openRecord(kind: RecordKind, id: Code, variant?: RecordVariant): void {
  const [page, idField, query]: DetailPage = detailPages[kind]
  openPage(page, { ...query, ...variant, [idField]: id })
}
