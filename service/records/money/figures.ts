import { type Book, jsonPath, toSearchTerm } from '../../core'
import { income } from './bills'
import { debtFlows } from './debts'
import { type Figure, type Filed, type View, filed, settling, signs, terms } from './terms'

// Adds up what `terms.ts` lists, by project, department, category or account.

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

/** What was settled is taken from one place, and may be added at another. */
interface Move {
  /** In the ledger it stands below 0. */
  amount: 'e.amount' | '-e.amount'
  at: (column: string) => string
}
const fromBill: Move = { amount: 'e.amount', at: (column) => `r.${column}` }
const toDebt: Move = {
  amount: '-e.amount',
  at: (column) => `iif(debt.${column} > 0, debt.${column}, r.${column})`,
}
/**
 * What a bill has settled of a debt counts once, and where the debt belongs. A customer owes 100 for the garden since
 * January, and pays 130 for the shop in March:
 *
 *                        garden             shop
 *     by the deal        100 in January     30 in March
 *     by the payment     100 in March       30 in March
 *
 * Had the 100 been for no project, the shop would have brought 130, and what is for none 100 less than its debts.
 */
const moves: Record<View, Move[]> = {
  1: [
    {
      amount: 'e.amount',
      at: (column) => `iif(debt.${column} > 0 or r.${column} = 0, r.${column}, 0)`,
    },
  ],
  2: [fromBill, toDebt],
  3: [fromBill, toDebt],
}

/** A way to the settlements `e`, each with its bill `r` and its `debt`. */
interface Way {
  from: string
  when: string
  /** A + keeps SQLite from the ledger's index, where it comes from few records. */
  loose: '' | '+'
}
const ofBills =
  'records r cross join effects e on e.record = r.id cross join records debt on debt.id = e.item'
const ways = {
  all: {
    from: 'effects e cross join records r on r.id = e.record cross join records debt on debt.id = e.item',
    when: 'true',
    loose: '',
  },
  /** By the bills of one project. */
  bills: { from: ofBills, when: 'r.project_id = @project and r.project_id > 0', loose: '+' },
  /** By its debts, whichever bill has settled those. */
  debts: {
    from: 'records debt cross join effects e on e.item = debt.id cross join records r on r.id = e.record',
    when: 'debt.project_id = @project and debt.project_id > 0',
    loose: '',
  },
  /** By its bills again, where their debts are for no project. */
  others: {
    from: ofBills,
    when: 'r.project_id = @project and r.project_id > 0 and not debt.project_id > 0',
    loose: '+',
  },
} satisfies Record<string, Way>
const waysOf = (project: number | undefined, { at }: Move): Way[] =>
  !project ? [ways.all] : at === toDebt.at ? [ways.debts, ways.others] : [ways.bills]

/** How much of a settlement falls to a part of its bill: to the cent, and all of it in the end. */
const upTo = (
  last: string,
) => `round(e.amount * (select total(value ->> ${jsonPath(income, 'paytype_list', 'money')})
  from json_each(r.fields, ${jsonPath(income, 'paytype_list')}) where key ${last} part.key) / r.amount)`
const share = `iif(part.value is null, e.amount, ${upTo('<=')} - ${upTo('<')})`

interface Counted {
  /** A question whose rows have an `id`, `kind`, `date`, `figure`, `amount`, `of` and `settled`. */
  rows: string
  /** Where every record of a kind is among them: those that belong somewhere. */
  placed?: string
}

/**
 * The records that count: a row for each figure that one is part of, with the project, department, category or account
 * that it counts for (`of`). What a bill has settled of debts stands in rows of its own.
 */
function counted(asked: Asked, by: Grouping): Counted[] {
  const { view, inOut, figures, categories = {}, project } = asked
  const isAsked = ({ figure }: { figure: Figure }) => !figures || figures.includes(figure)
  const ofAll = !categories.income && !categories.expenditure

  // Bills over several accounts are opened only where their parts count by themselves.
  const byParts = by === 'category_id' || by === 'paytype_id' || !ofAll
  const hasParts = (kind: string) => byParts && settling.some((bills) => bills.kind === kind)
  const parts = (kind: string) =>
    hasParts(kind)
      ? `left join json_each(iif(r.paytype_id = 0, r.fields, null), ${jsonPath(income, 'paytype_list')}) part`
      : ''
  const own = (kind: string, column: string, field = column) =>
    hasParts(kind) ? `iif(part.value is null, r.${column}, part.value ->> '${field}')` : `r.${column}`

  const within = (day: string, from?: string, to?: string, bounds = ['@from', '@to']) => [
    ...(from ? [`${day} >= ${bounds[0]}`] : []),
    ...(to ? [`${day} <= ${bounds[1]} || '~'`] : []),
  ]
  const found = (kind: string, day: string, place: string, entered = 'r.add_time') =>
    [
      ...(asked.keyword?.trim() ? ['instr(r.words, @keyword) > 0'] : []),
      ...within(day, asked.start_time, asked.end_time),
      ...within(entered, asked.start_time1, asked.end_time1, ['@from1', '@to1']),
      ...(Number(asked.payee_id) > 0 ? ['r.payee_id = @payee and r.payee_id > 0'] : []),
      ...(project === undefined ? [] : [project ? `${place} = @project and ${place} > 0` : `${place} > 0`]),
      ...(categories[kind as Filed]
        ? [`${own(kind, 'category_id')} in (select value from json_each(@${kind}))`]
        : []),
    ].join(' and ') || 'true'

  const told = by === 'project_id' || by === 'department_id'
  const rows = terms
    .filter(isAsked)
    .filter((term) => term.views.includes(view) && (inOut || !term.inOut) && (ofAll || !term.unfiled))
    .map(({ figure, kind, amount, when, writtenOff, ofEmployee }) => {
      const ofPart: Record<string, string> = {
        'r.amount': own(kind, 'amount', 'money'),
        'r.charge_amount': own(kind, 'charge_amount'),
      }
      const department = '(select department_id from main.records where id = r.employee_id)'
      // The parts of a bill have accounts and categories of their own, and its project and department.
      const of = ofEmployee && by === 'department_id' ? department : told ? `r.${by}` : own(kind, by)
      const day = writtenOff ? 'e.date' : 'r.date'
      const entered = writtenOff ? '(select add_time from main.records where id = e.record)' : 'r.add_time'
      const writeOffs = `cross join effects e on e.book = r.book and e.ledger = '${kind}' and e.item = r.id
        and e.flow = ${debtFlows.writtenOff}`
      const rowsOf = (
        where: string,
        loose = '',
      ) => `select r.id, r.kind, ${day} as date, '${figure}' as figure, ${ofPart[amount] ?? amount} as amount,
          coalesce(${of}, 0) as of, 0 as settled from records r ${writtenOff ? writeOffs : parts(kind)}
        where ${loose}r.book = @book and ${loose}r.kind = '${kind}' and r.deleted = 0 and r.audit_status = 3
          and ${found(kind, day, 'r.project_id', entered)} and ${where}`
      const rows = rowsOf(when ?? 'true')
      if (when) return { rows }
      // An index of their own leads to those of projects.
      const placed =
        by === 'project_id' ? rowsOf('r.project_id > 0', '+') : `select * from (${rows}) where of <> 0`
      return { rows, placed }
    })

  // What only changes places is of no interest where nothing is told apart by place.
  const moved = view === 1 || told || project !== undefined ? moves[view] : []
  const settled = settling.filter(isAsked).flatMap(({ figure, kind, ledger }) =>
    moved.flatMap((move) =>
      waysOf(project, move).map(({ from, when, loose }) => ({
        rows: `select r.id, r.kind, e.date, '${figure}' as figure,
            yuan(${hasParts(kind) ? move.amount.replace('e.amount', share) : move.amount}) as amount,
            coalesce(${told ? move.at(by) : own(kind, by)}, 0) as of, 1 as settled
          from ${from} ${parts(kind)}
          where ${when} and ${loose}e.book = @book and ${loose}e.ledger = '${ledger}' and e.flow = ${debtFlows.paid}
            ${view === 2 ? '' : `and r.kind = '${kind}'`} and ${found(kind, 'e.date', move.at('project_id'))}`,
      })),
    ),
  )
  return [...rows, ...settled]
}
const valuesOf = (asked: Asked) => ({
  project: asked.project ?? 0,
  payee: Number(asked.payee_id) || 0,
  keyword: toSearchTerm(asked.keyword),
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
/** What rows of one figure come to. Of many most may belong to nothing: those needn't be put in order to be added up. */
const summed = ({ rows, placed }: Counted) =>
  `select of, figure, total(amount) as amount, settled from (${placed ?? rows}) group by of` +
  (placed
    ? ` union all select 0, figure, total(amount), settled from (${rows}) where of = 0 having count(*)`
    : '')

/** What figures come to by project, department, category or account. */
export const sumsOf = (book: Book, asked: Asked, by: Grouping) =>
  book.query<Sum>(
    `select of, figure, total(amount) as amount, total(amount) filter (where settled) as settled
     from (${counted(asked, by).map(summed).join(' union all ')}) group by of, figure`,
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

export const periodProfit = (figures: Figures) =>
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
  const rows = counted({ ...asked, project }, 'project_id').map((each) => each.rows)
  return book.query<{ id: number; kind: string; date: string; amount: number; name: string; count: number }>(
    `select counted.id, counted.kind, counted.date, counted.amount, count(*) over () as count,
       coalesce(nullif(fields ->> 'payee_name', ''), fields ->> 'employee_name', '') as name
     from (select id, kind, date, total(amount) as amount
       from (${rows.join(' union all ')}) group by id) counted
       join records on records.id = counted.id
     where abs(counted.amount) >= 0.005 and counted.kind in (select value from json_each(@kinds))
     order by counted.date desc, counted.id desc limit @size offset @offset`,
    { ...valuesOf({ ...asked, project }), kinds: JSON.stringify(kinds), size, offset },
  )
}

/** The bills that a project's ledger lists by the day of payment: its own, and whatever settles its debts. */
export const billsOf = (book: Book, project: string | undefined): number[] =>
  book
    .query<{ id: number }>(
      `select id from records
       where book = @book and kind in ('income', 'expenditure') and project_id = @project and project_id > 0
       union select e.record from records debt cross join effects e on e.item = debt.id
       where debt.project_id = @project and debt.project_id > 0
         and e.book = @book and e.ledger in ('receivable', 'payable') and e.flow = ${debtFlows.paid}`,
      { project: Number(project) || 0 },
    )
    .map(({ id }) => id)
