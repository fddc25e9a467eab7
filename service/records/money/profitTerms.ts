import { projectFigureBases } from '../../../src/shared/profit'
import { payStatuses, wageLineStatuses } from '../../../src/shared/wages'
import type { Kind } from '../../core'
import { ledgerFieldSql } from '../../core/ledgerFields'
import { settlementSides } from './billSettlement'
import { reimbursement } from './expenseClaims'
import { payable, receivable } from './debts'

// The kinds of record that change the profit, each with the figure that it belongs to. Profit reports, project figures and
// budgets are sums over this table: see `profitFigures.ts`.

/**
 * Decides when money counts, so that no amount counts twice.
 * - `deal`: on the day of the deal. Debts count in full, the bills that settle them don't. Bills for expense claims count on
 *   the day of the claim.
 * - `payment`: on the day of payment. The bills count, and of debts only the open amount.
 * - `cash`: only money that was paid counts.
 */
export const profitBases = { ...projectFigureBases, cash: 3 } as const
export type ProfitBasis = (typeof profitBases)[keyof typeof profitBases]
const byDeal: ProfitBasis[] = [profitBases.deal]
const byPayment: ProfitBasis[] = [profitBases.payment]
const dealOrPayment: ProfitBasis[] = [profitBases.deal, profitBases.payment]
const anyBasis: ProfitBasis[] = [profitBases.deal, profitBases.payment, profitBases.cash]

/** The figures of the profit formula: 1 adds to the profit, -1 reduces it. */
export const profitSigns = {
  total_income: 1,
  total_receivable: 1,
  payable_bad_amount: 1,
  total_inbound: 1,
  total_expense: -1,
  total_payable: -1,
  receivable_bad_amount: -1,
  total_charge_amount: -1,
  total_outbound: -1,
  total_payroll: -1,
  total_payroll_peicework: -1,
  total_payroll_timework: -1,
  total_reimbursement: -1,
  total_commission: -1,
} as const
export type ProfitFigure = keyof typeof profitSigns

export interface ProfitTerm {
  figure: ProfitFigure
  kind: string
  /** The bases on which the term counts. */
  bases: ProfitBasis[]
  /** SQL expression for the amount of a record, which is the row `r`. */
  amount: string
  /** SQL condition for the records that count. Without it, all do. */
  condition?: string
  /** Counts the write-offs of debts, on the day of the write-off. So the figures of past months don't change. */
  countsWriteOffs?: true
  /** Counts only if the company includes stock movements outside its orders. */
  isOtherStockMovement?: true
  /** The records have no category, so they don't count if the report is filtered by category. */
  hasNoCategory?: true
  /** The department of a record is its `employee_department_id`. */
  usesEmployeeDepartment?: true
}

/** SQL expression for a field whose value is a ledger balance. */
const ledgerBalance = (kind: Kind, field: string) =>
  ledgerFieldSql(kind, field, { isRestricted: false }).replace('records.', 'r.')

const chargeTerm = {
  figure: 'total_charge_amount',
  bases: anyBasis,
  amount: 'r.charge_amount',
  condition: 'r.charge_amount <> 0',
} as const
const wageTerm = {
  bases: dealOrPayment,
  amount: 'r.amount',
  condition: `r.status = ${wageLineStatuses.notOnPayroll}`,
  usesEmployeeDepartment: true,
} as const
const writeOffTerm = (debt: typeof receivable) =>
  ({
    kind: debt.name,
    bases: byDeal,
    amount: 'yuan(-e.amount)',
    condition: `${ledgerBalance(debt, 'written_off')} <> 0`,
    countsWriteOffs: true,
  }) as const

export const profitTerms: ProfitTerm[] = [
  { figure: 'total_income', kind: 'income', bases: anyBasis, amount: 'r.amount' },
  { figure: 'total_expense', kind: 'expenditure', bases: anyBasis, amount: 'r.amount' },
  { ...chargeTerm, kind: 'income' },
  { ...chargeTerm, kind: 'expenditure' },
  { ...chargeTerm, kind: 'prereceivable', hasNoCategory: true },
  { ...chargeTerm, kind: 'prepayable', hasNoCategory: true },
  { ...chargeTerm, kind: 'investment', hasNoCategory: true },
  { ...chargeTerm, kind: 'dividend', hasNoCategory: true },
  // The source account pays the charge of a transfer. If the user can't see that account, the charge doesn't count.
  {
    ...chargeTerm,
    kind: 'transfer',
    hasNoCategory: true,
    condition: `${chargeTerm.condition} and exists (select 1 from records where id = r.paytype_id)`,
  },
  { figure: 'total_receivable', kind: 'receivable', bases: byDeal, amount: 'r.amount' },
  {
    figure: 'total_receivable',
    kind: 'receivable',
    bases: byPayment,
    amount: ledgerBalance(receivable, 'amount_balance'),
  },
  { ...writeOffTerm(receivable), figure: 'receivable_bad_amount' },
  { figure: 'total_payable', kind: 'payable', bases: byDeal, amount: 'r.amount' },
  {
    figure: 'total_payable',
    kind: 'payable',
    bases: byPayment,
    amount: ledgerBalance(payable, 'amount_balance'),
  },
  { ...writeOffTerm(payable), figure: 'payable_bad_amount' },
  {
    figure: 'total_inbound',
    kind: 'inbound',
    bases: dealOrPayment,
    amount: 'r.amount',
    isOtherStockMovement: true,
  },
  {
    figure: 'total_outbound',
    kind: 'outbound',
    bases: dealOrPayment,
    amount: 'r.amount',
    isOtherStockMovement: true,
  },
  {
    figure: 'total_reimbursement',
    kind: 'reimbursement',
    bases: dealOrPayment,
    // Only the part of a claim that no bill has paid yet counts.
    amount: `max(${ledgerBalance(reimbursement, 'open')}, 0)`,
  },
  {
    figure: 'total_payroll',
    kind: 'payroll',
    bases: dealOrPayment,
    amount: "r.fields ->> 'amount_balance'",
    usesEmployeeDepartment: true,
  },
  { ...wageTerm, figure: 'total_payroll_peicework', kind: 'piecework' },
  { ...wageTerm, figure: 'total_payroll_timework', kind: 'timework' },
  {
    ...wageTerm,
    figure: 'total_commission',
    kind: 'commission',
    condition: `r.status = ${payStatuses.unpaid}`,
  },
]

/** The kinds of record with categories, by which reports can be filtered. */
export const categorizedKinds = ['income', 'expenditure', 'receivable', 'payable', 'reimbursement'] as const
export type CategorizedKind = (typeof categorizedKinds)[number]

/** The bills that settle debts, each with the profit figure that contains it. */
export const settlingBillKinds = [
  { figure: 'total_income', kind: 'income', ...settlementSides.income },
  { figure: 'total_expense', kind: 'expenditure', ...settlementSides.expenditure },
] as const
