import { type Actions, type Context, actionWithRight } from '../../actions'
import { type Book, type RequestFields, kinds, refuse, round, parsePage, formatAmount } from '../../core'
import { project } from '../../records/masterData/projects'
import { creditOffset } from '../../records/money/offsets'
import { calculateProjectFigures, listRecordsInFigures } from '../../records/money/profitFigures'
import type { ProfitFigure } from '../../records/money/profitTerms'

/**
 * The figures that count towards the used budget of a project, by fields of the reply: amounts paid and amounts still to
 * pay.
 */
const figuresByField = {
  paid_amount: ['total_expense'],
  payable_amount: ['total_payable'],
  reimbursement_amount: ['total_reimbursement'],
  payroll_commission_amount: [
    'total_payroll',
    'total_payroll_peicework',
    'total_payroll_timework',
    'total_commission',
  ],
} satisfies Record<string, ProfitFigure[]>
type BudgetField = keyof typeof figuresByField
const figures: ProfitFigure[] = Object.values(figuresByField).flat()

/** Names of the kinds of record in the list of a project's money flow. */
const flowNames: Record<string, string> = {
  income: '收入',
  expenditure: '支出',
  receivable: '应收款',
  payable: '应付款',
  prereceivable: '预收款',
  prepayable: '预付款',
  inbound: '其它入库',
  outbound: '其它出库',
}

/** Lists the requested projects with their budgets and the used amounts, in yuan. */
function listBudgets(book: Book, { status, is_enabled, keyword, sort_order }: RequestFields) {
  const figuresFor = calculateProjectFigures(book, { basis: 2, figures })
  // The remaining budget is the same for all users, so its total also counts records that the user can't see.
  const unrestrictedFiguresFor = book.isRestricted
    ? calculateProjectFigures(book.unrestricted, { basis: 2, figures })
    : figuresFor
  const rows = book
    .all(project, { where: { status, is_enabled }, keyword, order: 'sort_id' })
    .map(({ id, revision, project_name, budget }) => {
      const sums = figuresFor(id)
      const part = (name: BudgetField) =>
        round(figuresByField[name].reduce((sum, figure) => sum + sums[figure], 0))
      const parts = { paid: part('paid_amount'), payable: part('payable_amount') }
      const waiting = { claims: part('reimbursement_amount'), wages: part('payroll_commission_amount') }
      const total = round(figures.reduce((sum, figure) => sum + unrestrictedFiguresFor(id)[figure], 0))
      return { id, revision, project_name, budget, ...parts, ...waiting, total }
    })
  const sortFields = { 2: 'budget', 3: 'total' } as const
  const order = sortFields[Number(sort_order) as 2 | 3]
  return order ? rows.toSorted((a, b) => b[order] - a[order]) : rows
}

/** Returns the kinds of record whose lists the user may open. Only these are listed; totals count all. */
const visibleKinds = (hasRight: Context['hasRight']) =>
  [...kinds.values()].flatMap(({ name, module }) => (module && hasRight(`${module}.show`) ? [name] : []))

export const ProjectService = {
  GetBudgetList: actionWithRight('budget_list.show', (fields, { book }) => {
    const all = listBudgets(book, fields)
    const { size, offset } = parsePage(fields)
    return {
      BudgetList: all
        .slice(offset, offset + size)
        .map(({ id, revision, project_name, budget, total, ...part }) => ({
          id,
          revision,
          project_id: id,
          project_name,
          amount: formatAmount(budget),
          total_paid: formatAmount(total),
          balance: formatAmount(budget - total),
          paid_amount: formatAmount(part.paid),
          payable_amount: formatAmount(part.payable),
          reimbursement_amount: formatAmount(part.claims),
          payroll_commission_amount: formatAmount(part.wages),
          percent: budget > 0 ? round((total / budget) * 100) : 0,
        })),
      RecordCount: all.length,
    }
  }),

  SaveBudget: actionWithRight(['budget_list.edit', 'budget_list.add'], ({ project_id, amount }, { book }) => {
    if (Number(amount) < 0) refuse('预算金额不能小于0')
    book.patchAsUser(project, project_id, { budget: amount })
  }),

  GetBudgetFinanceFlow: actionWithRight('budget_list.show', (fields, { book, hasRight }) => {
    const { id } = book.get(project, fields.project_id)
    const { size, offset } = parsePage(fields)
    // A return for one project may have been offset against the debt of another. That moves no money, but changes both
    // projects.
    const offsets = hasRight('payable_list.show') ? [creditOffset.name] : []
    const rows = listRecordsInFigures(
      book,
      { basis: 2, figures },
      id,
      [...visibleKinds(hasRight), ...offsets],
      size,
      offset,
    )
    return {
      FinanceFlow: rows.map(({ id, kind, date, amount, name }) => ({
        data_type: kind,
        id,
        flow_type: flowNames[kind] ?? kinds.get(kind)?.title,
        amount: formatAmount(amount),
        date,
        payee_name: name,
      })),
      RecordCount: rows[0]?.count ?? 0,
    }
  }),

  GetProjectFinanceFlow: actionWithRight(
    ['project_list.view', 'project_list.show'],
    ({ project_id, ...page }, { book, hasRight }) => {
      const visible = visibleKinds(hasRight)
      const flows = Object.keys(flowNames).flatMap((name) => (visible.includes(name) ? kinds.get(name)! : []))
      if (!flows.length) return { FinanceFlow: [], RecordCount: 0 }
      const where = { project_id: book.get(project, project_id).id, audit_status: 3 }
      const { rows, count } = book.listAcrossKinds(flows, { where, order: '-date', page })
      return {
        FinanceFlow: rows.map((row) => ({
          data_type: row.kind,
          id: row.id,
          flow_type: flowNames[row.kind],
          amount: formatAmount(Number(row[amountField(row.kind)])),
          date: row.date,
          payee_name: row.payee_name ?? '',
          remark: row.detail ?? row.remark ?? '',
        })),
        RecordCount: count,
      }
    },
  ),
} satisfies Actions

/** Returns the name of the field with the amount of a record. */
const amountField = (kind: string) =>
  Object.entries(kinds.get(kind)!.columnsByField).find(([, column]) => column === 'amount')![0]
