import type { Kind } from '../../core'
import { ledgerFieldSql } from '../../core/ledgerFields'
import { reimbursement } from './claims'
import { payable, receivable } from './debts'

// What earns money and what costs some: one table of the kinds of record, each with the figure that it makes up. The
// profit reports, what is told of a project, and its budget are all sums over it: see `figures.ts`.

/**
 * Money counts once: by the day of the deal (1) what is owed counts in full, and not the bills that settle it; by the day
 * of payment (2) those bills count, and of what is owed only the rest; of what has been paid (3) nothing else counts at all.
 */
export type View = 1 | 2 | 3
const byDeal: View[] = [1]
const byPayment: View[] = [2]
const owed: View[] = [1, 2]
const paid: View[] = [1, 2, 3]

/** The terms of the profit formula, and whether each adds to the profit. */
export const signs = {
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
export type Figure = keyof typeof signs

export interface Term {
  figure: Figure
  kind: string
  /** In which views it counts. */
  views: View[]
  /** What of a record counts: SQL over the row `r`. */
  amount: string
  /** Which of its records do. */
  when?: string
  /** What was written off of a debt counts, by the day of that: a month stays as it was told. */
  writtenOff?: true
  /** Only where the company wants goods outside its orders to count. */
  inOut?: true
  /** It has no category: it counts with all bills, not with some of them. */
  unfiled?: true
  /** Its department is that of its employee. */
  ofEmployee?: true
}

/** What a ledger says of a record now. */
const left = (kind: Kind, field: string) =>
  ledgerFieldSql(kind, field, { isRestricted: false }).replace('records.', 'r.')

const charge = {
  figure: 'total_charge_amount',
  views: paid,
  amount: 'r.charge_amount',
  when: 'r.charge_amount <> 0',
} as const
const wages = { views: owed, amount: 'r.amount', when: 'r.status = 2', ofEmployee: true } as const
const lost = (debt: typeof receivable) =>
  ({
    kind: debt.name,
    views: byDeal,
    amount: 'yuan(-e.amount)',
    when: `${left(debt, 'written_off')} <> 0`,
    writtenOff: true,
  }) as const

export const terms: Term[] = [
  { figure: 'total_income', kind: 'income', views: paid, amount: 'r.amount' },
  { figure: 'total_expense', kind: 'expenditure', views: paid, amount: 'r.amount' },
  { ...charge, kind: 'income' },
  { ...charge, kind: 'expenditure' },
  { ...charge, kind: 'prereceivable', unfiled: true },
  { ...charge, kind: 'prepayable', unfiled: true },
  { ...charge, kind: 'investment', unfiled: true },
  { ...charge, kind: 'dividend', unfiled: true },
  // The account that the money has left pays for a transfer: whoever doesn't see that one sees the rest of it.
  {
    ...charge,
    kind: 'transfer',
    unfiled: true,
    when: `${charge.when} and exists (select 1 from records where id = r.paytype_id)`,
  },
  { figure: 'total_receivable', kind: 'receivable', views: byDeal, amount: 'r.amount' },
  {
    figure: 'total_receivable',
    kind: 'receivable',
    views: byPayment,
    amount: left(receivable, 'amount_balance'),
  },
  { ...lost(receivable), figure: 'receivable_bad_amount' },
  { figure: 'total_payable', kind: 'payable', views: byDeal, amount: 'r.amount' },
  { figure: 'total_payable', kind: 'payable', views: byPayment, amount: left(payable, 'amount_balance') },
  { ...lost(payable), figure: 'payable_bad_amount' },
  { figure: 'total_inbound', kind: 'inbound', views: owed, amount: 'r.amount', inOut: true },
  { figure: 'total_outbound', kind: 'outbound', views: owed, amount: 'r.amount', inOut: true },
  {
    figure: 'total_reimbursement',
    kind: 'reimbursement',
    views: owed,
    // A claim counts with what no bill has paid yet.
    amount: `max(${left(reimbursement, 'open')}, 0)`,
  },
  {
    figure: 'total_payroll',
    kind: 'payroll',
    views: owed,
    amount: "r.fields ->> 'amount_balance'",
    ofEmployee: true,
  },
  { ...wages, figure: 'total_payroll_peicework', kind: 'piecework' },
  { ...wages, figure: 'total_payroll_timework', kind: 'timework' },
  { ...wages, figure: 'total_commission', kind: 'commission', when: 'r.status = 1' },
]

/** The kinds that have categories, of which only some may be asked for. */
export const filed = ['income', 'expenditure', 'receivable', 'payable', 'reimbursement'] as const
export type Filed = (typeof filed)[number]

/** Bills, and the ledger of the debts that they settle. */
export const settling = [
  { figure: 'total_income', kind: 'income', ledger: 'receivable' },
  { figure: 'total_expense', kind: 'expenditure', ledger: 'payable' },
] as const
