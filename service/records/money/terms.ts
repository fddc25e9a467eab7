import type { Book } from '../../books'
import { debtFlows } from './debts'

// What counts for a project: one table of the kinds of record, each with the figure that it makes up. The project
// list, the ledger's head, the profit formula and the budget are all sums over it. Money counts once: by the day of
// the deal (view 1) what is owed counts in full, and not the bills that settle it; by the day of payment (2) those
// bills count, and of what is owed only the rest.
export type View = 1 | 2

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

interface Term {
  figure: Figure
  kind: string
  /** What of a record counts: SQL over the row `r`, for both views or for one. */
  amount: string | { 1?: string; 2?: string }
  /** Which of its records do. */
  when?: string
  /** Only where the company wants goods outside its orders to count. */
  inOut?: true
}

type Ledger = 'receivable' | 'payable'

/** What a bill settles of debts that count for a project themselves. */
const settled = (ledger: Ledger) =>
  `(select yuan(total(-e.amount)) from effects e join records debt on debt.id = e.item and debt.project_id > 0
    where e.record = r.id and e.ledger = '${ledger}' and e.flow = ${debtFlows.paid})`
const ofDebt = (ledger: Ledger, sum: string, more = '') =>
  `(select yuan(total(${sum})) from effects e where e.book = r.book and e.ledger = '${ledger}' and e.item = r.id${more})`
const rest = (ledger: Ledger) => ofDebt(ledger, 'e.amount')
const writtenOff = (ledger: Ledger) => ofDebt(ledger, '-e.amount', ` and e.flow = ${debtFlows.writtenOff}`)

const terms: Term[] = [
  { figure: 'total_income', kind: 'income', amount: `r.amount - ${settled('receivable')}` },
  { figure: 'total_expense', kind: 'expenditure', amount: `r.amount - ${settled('payable')}` },
  { figure: 'total_charge_amount', kind: 'income', amount: 'r.charge_amount' },
  { figure: 'total_charge_amount', kind: 'expenditure', amount: 'r.charge_amount' },
  { figure: 'total_receivable', kind: 'receivable', amount: { 1: 'r.amount', 2: rest('receivable') } },
  { figure: 'receivable_bad_amount', kind: 'receivable', amount: { 1: writtenOff('receivable') } },
  { figure: 'total_payable', kind: 'payable', amount: { 1: 'r.amount', 2: rest('payable') } },
  { figure: 'payable_bad_amount', kind: 'payable', amount: { 1: writtenOff('payable') } },
  { figure: 'total_inbound', kind: 'inbound', amount: 'r.amount', inOut: true },
  { figure: 'total_outbound', kind: 'outbound', amount: 'r.amount', inOut: true },
  {
    figure: 'total_reimbursement',
    kind: 'reimbursement',
    amount: 'r.amount',
    // A claim counts until a bill has paid it.
    when: `not exists (select 1 from effects e
      where e.book = r.book and e.ledger = 'claim' and e.item = r.id and e.quantity > 0)`,
  },
  { figure: 'total_payroll', kind: 'payroll', amount: "r.fields ->> 'amount_balance'" },
  { figure: 'total_payroll_peicework', kind: 'piecework', amount: 'r.amount', when: 'r.status = 2' },
  { figure: 'total_payroll_timework', kind: 'timework', amount: 'r.amount', when: 'r.status = 2' },
  { figure: 'total_commission', kind: 'commission', amount: 'r.amount', when: 'r.status = 1' },
]
/** What settles a project's debts: by the day of payment it counts for the project, whatever the bill itself names. */
const payments: { figure: Figure; ledger: Ledger }[] = [
  { figure: 'total_income', ledger: 'receivable' },
  { figure: 'total_expense', ledger: 'payable' },
]

export interface Asked {
  /** The days of the records, or (with a 1) those of their entry. */
  start_time?: string
  end_time?: string
  start_time1?: string
  end_time1?: string
  keyword?: string
  view: View
  /** Whether goods outside the company's orders count. */
  inOut?: boolean
  figures?: Figure[]
}

/** The records that count, one row for each figure that a record is part of. */
function counted({ view, inOut, figures }: Asked): string {
  const isAsked = ({ figure }: { figure: Figure }) => !figures || figures.includes(figure)
  /** Of the project, the words and the days that were asked for. */
  const found = (project: string, day: string) => `${project} > 0 and (@project = 0 or ${project} = @project)
    and instr(r.words, @keyword) > 0 and ${day} >= @from and ${day} <= @to || '~'
    and r.add_time >= @from1 and r.add_time <= @to1 || '~'`
  const rows = terms
    .filter((term) => (inOut || !term.inOut) && isAsked(term))
    .flatMap(({ figure, kind, amount, when }) => {
      const counts = typeof amount === 'string' ? amount : amount[view]
      return counts
        ? `select r.id, r.kind, r.project_id, r.date, '${figure}' as figure, ${counts} as amount from records r
           where r.book = @book and r.kind = '${kind}' and r.deleted = 0 and r.audit_status = 3
             and ${found('r.project_id', 'r.date')} ${when ? `and ${when}` : ''}`
        : []
    })
  const paid = payments
    .filter((each) => view === 2 && isAsked(each))
    .map(
      ({ figure, ledger }) =>
        `select r.id, r.kind, debt.project_id, e.date, '${figure}' as figure, yuan(-e.amount) as amount
       from effects e join records debt on debt.id = e.item join records r on r.id = e.record
       where e.book = @book and e.ledger = '${ledger}' and e.flow = ${debtFlows.paid}
         and ${found('debt.project_id', 'e.date')}`,
    )
  return [...rows, ...paid].join(' union all ')
}

const valuesOf = (project: number, asked: Asked) => ({
  project,
  keyword: asked.keyword?.trim().toLowerCase() ?? '',
  from: asked.start_time || '',
  to: asked.end_time || '9999',
  from1: asked.start_time1 || '',
  to1: asked.end_time1 || '9999',
})

export type Figures = Record<Figure, number>
const none = Object.fromEntries(Object.keys(signs).map((name) => [name, 0])) as Figures

/** The figures of every project, or of one. */
export function figuresOf(book: Book, asked: Asked, project = 0): (project: number) => Figures {
  const sums = book.ask<{ project_id: number; figure: Figure; amount: number }>(
    `select project_id, figure, total(amount) as amount from (${counted(asked)}) group by project_id, figure`,
    valuesOf(project, asked),
  )
  const found = new Map<number, Figures>()
  for (const { project_id, figure, amount } of sums)
    found.set(project_id, { ...(found.get(project_id) ?? none), [figure]: amount })
  return (id) => found.get(id) ?? none
}

export const profitOf = (figures: Figures) =>
  (Object.keys(signs) as Figure[]).reduce((sum, name) => sum + signs[name] * figures[name], 0)

/** The records behind some figures of a project, newest first. */
export function recordsOf(book: Book, asked: Asked, project: number, size: number, offset: number) {
  return book.ask<{ id: number; kind: string; date: string; amount: number; name: string; count: number }>(
    `select counted.id, counted.kind, counted.date, counted.amount, count(*) over () as count,
       coalesce(nullif(fields ->> 'payee_name', ''), fields ->> 'employee_name', '') as name
     from (select id, kind, date, total(amount) as amount from (${counted(asked)}) group by id) counted
       join records on records.id = counted.id
     where abs(counted.amount) >= 0.005
     order by counted.date desc, counted.id desc limit @size offset @offset`,
    { ...valuesOf(project, asked), size, offset },
  )
}

/** The bills that a project's ledger lists by the day of payment: its own, and whatever settles its debts. */
export const billsOf = (book: Book, project: string | undefined): number[] =>
  book
    .ask<{ id: number }>(
      `select id from records where book = @book and kind in ('income', 'expenditure') and project_id = @project
       union select e.record from effects e join records debt on debt.id = e.item
       where e.book = @book and e.ledger in ('receivable', 'payable') and e.flow = ${debtFlows.paid}
         and debt.project_id = @project`,
      { project: Number(project) || 0 },
    )
    .map(({ id }) => id)
