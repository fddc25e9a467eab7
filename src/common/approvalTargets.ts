import type { RecordKind, RecordVariant } from './recordPages'

/**
 * The kind of record that each type of approval is for, by the code of the type. Some kinds have two variants, such as sales
 * and returns. Then a function returns the variant; `isFirst` is whether the approval's `data_type` is 1.
 */
export const approvalTargets: Record<
  string,
  [kind: RecordKind, variant?: (isFirst: boolean) => RecordVariant]
> = {
  1: ['income'],
  43: ['income'],
  2: ['expenditure'],
  44: ['expenditure'],
  11: ['sales', (isFirst) => ({ op_type: isFirst ? 1 : 2 })],
  12: ['purchase', (isFirst) => ({ op_type: isFirst ? 1 : 2 })],
  15: ['taskPlan'],
  16: ['receivable'],
  17: ['payable'],
  21: ['workflowInstance'],
  51: ['reimbursement'],
  71: ['prereceivable'],
  73: ['prereceivable'],
  81: ['prepayable'],
  83: ['prepayable'],
  1001: ['investment'],
  1043: ['investment'],
  1002: ['dividend'],
  1044: ['dividend'],
  1501: ['outTaskPlan'],
  2002: ['loan'],
  2044: ['loan'],
  2102: ['pettyCash'],
  2144: ['pettyCash'],
  2302: ['fundApply', (isFirst) => ({ come_loan_type: isFirst ? 1 : 2 })],
  3001: ['salesContract'],
  3002: ['purchaseContract'],
}
