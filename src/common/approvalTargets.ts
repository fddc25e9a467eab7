import { documentTypes } from '@/shared/documents'
import { approvalCodes, revocationCodes } from '@/shared/approvals'
import { loanTypes } from '@/shared/loans'
import type { RecordKind, RecordVariant } from './recordPages'

const documentVariant = (data_type: unknown) => ({
  op_type: data_type === documentTypes.order ? documentTypes.order : documentTypes.return,
})

/**
 * The kind of record that each type of approval is for, by the code of the type. Some kinds have two variants, such as sales
 * and returns. Then a function returns the variant for the approval's `data_type`.
 */
export const approvalTargets: Record<
  string,
  [kind: RecordKind, variant?: (data_type: unknown) => RecordVariant]
> = {
  [approvalCodes.income]: ['income'],
  [revocationCodes.income]: ['income'],
  [approvalCodes.expense]: ['expenditure'],
  [revocationCodes.expense]: ['expenditure'],
  [approvalCodes.sales]: ['sales', documentVariant],
  [approvalCodes.purchase]: ['purchase', documentVariant],
  [approvalCodes.productionTask]: ['taskPlan'],
  [approvalCodes.receivable]: ['receivable'],
  [approvalCodes.payable]: ['payable'],
  [approvalCodes.form]: ['workflowInstance'],
  [approvalCodes.expenseClaim]: ['reimbursement'],
  [approvalCodes.advanceReceived]: ['prereceivable'],
  [revocationCodes.advanceReceived]: ['prereceivable'],
  [approvalCodes.advancePaid]: ['prepayable'],
  [revocationCodes.advancePaid]: ['prepayable'],
  [approvalCodes.investment]: ['investment'],
  [revocationCodes.investment]: ['investment'],
  [approvalCodes.dividend]: ['dividend'],
  [revocationCodes.dividend]: ['dividend'],
  [approvalCodes.outsourcingTask]: ['outTaskPlan'],
  [approvalCodes.loan]: ['loan'],
  [revocationCodes.loan]: ['loan'],
  [approvalCodes.pettyCash]: ['pettyCash'],
  [revocationCodes.pettyCash]: ['pettyCash'],
  [approvalCodes.fundRequest]: [
    'fundApply',
    (data_type) => ({ come_loan_type: data_type === loanTypes.loan ? loanTypes.loan : loanTypes.pettyCash }),
  ],
  [approvalCodes.salesContract]: ['salesContract'],
  [approvalCodes.purchaseContract]: ['purchaseContract'],
}
