import type { Book } from '../../books'
import { debtFlows } from './debts'

// What earns money and what costs some: one table of the kinds of record, each with the figure that it makes up. The
// profit reports, what is told of a project, and its budget are all sums over it. Money counts once: by the day of the
// deal (view 1) what is owed counts in full, and not the bills that settle it; by the day of payment (2) those bills
// count, and of what is owed only the rest; of what has been paid (3) nothing else counts at all.
export type View = 1 | 2 | 3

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
  /** What of a record counts: SQL over the row `r`, for the first two views or for one of them. */
  amount: string | { 1?: string; 2?: string }
  /** Which of its records do. */
  when?: string
  /** Money that has moved: it counts in the third view, too. */
  paid?: true
  /** Only where the company wants goods outside its orders to count. */
  inOut?: true
  /** It has no category: it counts with all bills, not with some of them. */
  unfiled?: true
  /** Its department is that of its employee. */
  ofEmployee?: true
}

type Ledger = 'receivable' | 'payable'
const ofDebt = (ledger: Ledger, sum: string, more = '') =>
  `(select yuan(total(${sum})) from effects e where e.book = r.book and e.ledger = '${ledger}' and e.item = r.id${more})`
const rest = (ledger: Ledger) => ofDebt(ledger, 'e.amount')
const writtenOff = (ledger: Ledger) => ofDebt(ledger, '-e.amount', ` and e.flow = ${debtFlows.writtenOff}`)

const charge = { figure: 'total_charge_amount', amount: 'r.charge_amount', paid: true } as const
const wages = { amount: 'r.amount', when: 'r.status = 2', ofEmployee: true } as const

const terms: Term[] = [
  { figure: 'total_income', kind: 'income', amount: 'r.amount', paid: true },
  { figure: 'total_expense', kind: 'expenditure', amount: 'r.amount', paid: true },
  { ...charge, kind: 'income' },
  { ...charge, kind: 'expenditure' },
  { ...charge, kind: 'prereceivable', unfiled: true },
  { ...charge, kind: 'prepayable', unfiled: true },
  { ...charge, kind: 'investment', unfiled: true },
  { ...charge, kind: 'dividend', unfiled: true },
  { ...charge, kind: 'transfer', unfiled: true },
  { figure: 'total_receivable', kind: 'receivable', amount: { 1: 'r.amount', 2: rest('receivable') } },
  { figure: 'receivable_bad_amount', kind: 'receivable', amount: { 1: writtenOff('receivable') } },
  { figure: 'total_payable', kind: 'payable', amount: { 1: 'r.amount', 2: rest('payable') } },
  { figure: 'payable_bad_amount', kind: 'payable', amount: { 1: writtenOff('payable') } },
  { figure: 'total_inbound', kind: 'inbound', amount: 'r.amount', inOut: true },
  { figure: 'total_outbound', kind: 'outbound', amount: 'r.amount', inOut: true },
  {
    figure: 'total_reimbursement',
    kind: 'reimbursement',
    // A claim counts with what no bill has paid yet.
    amount: `(select yuan(max(total(e.amount), 0)) from effects e
      where e.book = r.book and e.ledger = 'claimOpen' and e.item = r.id)`,
  },
  { figure: 'total_payroll', kind: 'payroll', amount: "r.fields ->> 'amount_balance'", ofEmployee: true },
  { figure: 'total_payroll_peicework', kind: 'piecework', ...wages },
  { figure: 'total_payroll_timework', kind: 'timework', ...wages },
  { figure: 'total_commission', kind: 'commission', ...wages, when: 'r.status = 1' },
]

/** The kinds that have categories, of which only some may be asked for. */
export const filed = ['income', 'expenditure', 'receivable', 'payable', 'reimbursement'] as const
export type Filed = (typeof filed)[number]
/** Bills, and the debts that they settle. */
const settling: { figure: Figure; kind: Filed; ledger: Ledger }[] = [
  { figure: 'total_income', kind: 'income', ledger: 'receivable' },
  { figure: 'total_expense', kind: 'expenditure', ledger: 'payable' },
]

/** What figures are told apart by. */
export type Grouping = 'project_id' | 'department_id' | 'category_id' | 'paytype_id'

export interface Asked {
  /** The days of the records, or (with a 1) those of their entry. */
  start_time?: string
  end_time?: string
  start_time1?: string
  end_time1?: string
  keyword?: string
  payee_id?: number | string
  /** One project, or with 0 all there are. Otherwise what has none counts, too. */
  project?: number
  view: View
  /** Whether goods outside the company's orders count. */
  inOut?: boolean
  figures?: Figure[]
  /** Of these kinds the categories named alone. */
  categories?: Partial<Record<Filed, number[]>>
}

/**
 * For which project or department counts what a bill `r` has settled of a `debt`, in the ledger below 0. By the day of the
 * deal the debt counts in full, and the bill less what it settles; where the bill alone belongs somewhere it counts
 * there, and what belongs nowhere is less by that. By the day of payment it counts where the debt does.
 */
type Places = [sign: '' | '-', place: (of: string) => string][]
const byPayment: Places = [
  ['', (of) => `r.${of}`],
  ['-', (of) => `iif(debt.${of} > 0, debt.${of}, r.${of})`],
]
const places: Record<View, Places> = {
  1: [['', (of) => `iif(debt.${of} > 0 or r.${of} = 0, r.${of}, 0)`]],
  2: byPayment,
  3: byPayment,
}

/**
 * How what bills have settled is found: from the ledger, or for one project from its bills (+: by record), and from its
 * debts, whichever bill has settled those.
 */
const ofBills =
  'records r cross join effects e on e.record = r.id cross join records debt on debt.id = e.item'
const ways = {
  all: ['effects e cross join records r on r.id = e.record cross join records debt on debt.id = e.item', ''],
  bills: [ofBills, '+', 'r.project_id = @project and r.project_id > 0'],
  debts: [
    'records debt cross join effects e on e.item = debt.id cross join records r on r.id = e.record',
    '',
    'debt.project_id = @project and debt.project_id > 0',
  ],
  others: [ofBills, '+', 'r.project_id = @project and r.project_id > 0 and not debt.project_id > 0'],
}

/** How much of a settlement falls to a part of its bill: to the cent, and all of it in the end. */
const upTo = (last: string) => `round(e.amount * (select total(value ->> 'money')
  from json_each(r.fields, '$.paytype_list') where key ${last} part.key) / r.amount)`
const share = `iif(part.value is null, e.amount, ${upTo('<=')} - ${upTo('<')})`

/**
 * The records that count: a row for each figure that one is part of, with the project, department, category or account
 * that it counts for (`of`). What a bill has settled of debts stands in rows of its own.
 */
function counted(asked: Asked, by: Grouping): string {
  const { view, inOut, figures, categories = {}, project } = asked
  const isAsked = ({ figure }: { figure: Figure }) => !figures || figures.includes(figure)
  const ofAll = !categories.income && !categories.expenditure

  // Bills over several accounts are opened only where their parts count by themselves.
  const byParts = by === 'category_id' || by === 'paytype_id' || !ofAll
  const hasParts = (kind: string) => byParts && settling.some((bills) => bills.kind === kind)
  const parts = (kind: string) =>
    hasParts(kind) ? "left join json_each(iif(r.paytype_id = 0, r.fields, null), '$.paytype_list') part" : ''
  const own = (kind: string, column: string, field = column) =>
    hasParts(kind) ? `iif(part.value is null, r.${column}, part.value ->> '${field}')` : `r.${column}`

  const within = (day: string, from?: string, to?: string, bounds = ['@from', '@to']) => [
    ...(from ? [`${day} >= ${bounds[0]}`] : []),
    ...(to ? [`${day} <= ${bounds[1]} || '~'`] : []),
  ]
  const found = (kind: string, day: string, place: string) =>
    [
      ...(asked.keyword?.trim() ? ['instr(r.words, @keyword) > 0'] : []),
      ...within(day, asked.start_time, asked.end_time),
      ...within('r.add_time', asked.start_time1, asked.end_time1, ['@from1', '@to1']),
      ...(Number(asked.payee_id) > 0 ? ['r.payee_id = @payee and r.payee_id > 0'] : []),
      ...(project === undefined ? [] : [project ? `${place} = @project and ${place} > 0` : `${place} > 0`]),
      ...(categories[kind as Filed]
        ? [`${own(kind, 'category_id')} in (select value from json_each(@${kind}))`]
        : []),
    ].join(' and ') || 'true'

  const rows = terms
    .filter((term) => isAsked(term) && (inOut || !term.inOut) && (ofAll || !term.unfiled))
    .flatMap(({ figure, kind, amount, paid, when = 'true', ofEmployee }) => {
      const counts = typeof amount === 'string' ? (paid || view !== 3) && amount : amount[view as 1 | 2]
      if (!counts) return []
      const ofPart: Record<string, string> = {
        'r.amount': own(kind, 'amount', 'money'),
        'r.charge_amount': own(kind, 'charge_amount'),
      }
      const department = '(select department_id from main.records where id = r.employee_id)'
      const of = ofEmployee && by === 'department_id' ? department : own(kind, by)
      return `select r.id, r.kind, r.date, '${figure}' as figure, ${ofPart[counts] ?? counts} as amount,
          coalesce(${of}, 0) as of, 0 as settled from records r ${parts(kind)}
        where r.book = @book and r.kind = '${kind}' and r.deleted = 0 and r.audit_status = 3
          and ${found(kind, 'r.date', 'r.project_id')} and ${when}`
    })

  const told = by === 'project_id' || by === 'department_id'
  // What only changes places is of no interest where nothing is told apart by place.
  const moves = view === 1 || told || project !== undefined ? places[view] : []
  const settled = settling.filter(isAsked).flatMap(({ figure, kind, ledger }) =>
    moves.flatMap(([sign, place]) =>
      (project ? (sign ? [ways.debts, ways.others] : [ways.bills]) : [ways.all]).map(
        ([from, loose, when = 'true']) =>
          `select r.id, r.kind, e.date, '${figure}' as figure, yuan(${sign}${hasParts(kind) ? share : 'e.amount'}) as amount,
            coalesce(${told ? place(by) : own(kind, by)}, 0) as of, 1 as settled
          from ${from} ${parts(kind)}
          where ${when} and ${loose}e.book = @book and ${loose}e.ledger = '${ledger}' and e.flow = ${debtFlows.paid}
            ${view === 2 ? '' : `and r.kind = '${kind}'`} and ${found(kind, 'e.date', place('project_id'))}`,
      ),
    ),
  )
  return [...rows, ...settled].join(' union all ')
}

const valuesOf = (asked: Asked) => ({
  project: asked.project ?? 0,
  payee: Number(asked.payee_id) || 0,
  keyword: asked.keyword?.trim().toLowerCase() ?? '',
  from: asked.start_time || '',
  to: asked.end_time || '9999',
  from1: asked.start_time1 || '',
  to1: asked.end_time1 || '9999',
  ...Object.fromEntries(filed.map((kind) => [kind, JSON.stringify(asked.categories?.[kind] ?? [])])),
})

export interface Sum {
  of: number
  figure: Figure
  amount: number
  /** What bills would come to besides, had they not settled debts: below 0. */
  settled: number
}
/** What figures come to by project, department, category or account. */
export const sumsOf = (book: Book, asked: Asked, by: Grouping) =>
  book.ask<Sum>(
    `select of, figure, total(amount) as amount, total(amount) filter (where settled) as settled
     from (${counted(asked, by)}) group by of, figure`,
    valuesOf(asked),
  )

export type Figures = Record<Figure, number>
const none = Object.fromEntries(Object.keys(signs).map((name) => [name, 0])) as Figures

/** The figures of every project or department that has any. */
export function figuresBy(book: Book, asked: Asked, by: Grouping): Map<number, Figures> {
  const found = new Map<number, Figures>()
  for (const { of, figure, amount } of sumsOf(book, asked, by))
    found.set(of, { ...(found.get(of) ?? none), [figure]: amount })
  return found
}

/** The figures of every project, or of one. */
export function figuresOf(book: Book, asked: Asked, project = 0): (project: number) => Figures {
  const found = figuresBy(book, { ...asked, project }, 'project_id')
  return (id) => found.get(id) ?? none
}

export const profitOf = (figures: Figures) =>
  (Object.keys(signs) as Figure[]).reduce((sum, name) => sum + signs[name] * figures[name], 0)

/** The records behind some figures of a project, newest first: those of the kinds that somebody may see. */
export function recordsOf(
  book: Book,
  asked: Asked,
  project: number,
  kinds: string[],
  size: number,
  offset: number,
) {
  return book.ask<{ id: number; kind: string; date: string; amount: number; name: string; count: number }>(
    `select counted.id, counted.kind, counted.date, counted.amount, count(*) over () as count,
       coalesce(nullif(fields ->> 'payee_name', ''), fields ->> 'employee_name', '') as name
     from (select id, kind, date, total(amount) as amount
       from (${counted({ ...asked, project }, 'project_id')}) group by id) counted
       join records on records.id = counted.id
     where abs(counted.amount) >= 0.005 and counted.kind in (select value from json_each(@kinds))
     order by counted.date desc, counted.id desc limit @size offset @offset`,
    { ...valuesOf({ ...asked, project }), kinds: JSON.stringify(kinds), size, offset },
  )
}

/** The bills that a project's ledger lists by the day of payment: its own, and whatever settles its debts. */
export const billsOf = (book: Book, project: string | undefined): number[] =>
  book
    .ask<{ id: number }>(
      `select id from records
       where book = @book and kind in ('income', 'expenditure') and project_id = @project and project_id > 0
       union select e.record from records debt cross join effects e on e.item = debt.id
       where debt.project_id = @project and debt.project_id > 0
         and e.book = @book and e.ledger in ('receivable', 'payable') and e.flow = ${debtFlows.paid}`,
      { project: Number(project) || 0 },
    )
    .map(({ id }) => id)
