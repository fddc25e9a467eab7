import { auditStatuses } from '../../../src/shared/approvals'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, kinds, refuse, round, parsePage, formatAmount } from '../../core'
import { inbound } from '../../records/goods/stockOrders'
import { project } from '../../records/masterData/projects'
import { creditOffset } from '../../records/money/offsets'
import {
  type ProfitCriteria,
  type ProfitFigures,
  calculateProjectFigures,
  listRecordsInFigures,
} from '../../records/money/profitFigures'
import { type ProfitFigure, profitBases, profitSigns } from '../../records/money/profitTerms'
import { includesStockMovements } from './projects'

/**
 * The figures that count towards the used budget of a project, by fields of the reply: amounts paid and amounts still to
 * pay. Material that comes back into the stock reduces the used budget.
 */
const figuresByField = {
  paid_amount: ['total_expense', 'total_outbound', 'total_inbound'],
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

const budgetCriteria = (context: Context): ProfitCriteria => ({
  basis: profitBases.payment,
  figures,
  includesOtherStockMovements: includesStockMovements(context),
})

/** Adds up costs, and subtracts what reduces them. */
const sumCosts = (amounts: ProfitFigures, names: ProfitFigure[]) =>
  round(names.reduce((sum, name) => sum - profitSigns[name] * amounts[name], 0))

/** Lists the requested projects with their budgets and the used amounts, in yuan. */
function listBudgets({ status, is_enabled, keyword, sort_order }: RequestFields, context: Context) {
  const { book } = context
  const criteria = budgetCriteria(context)
  const visibleFigures = calculateProjectFigures(book, criteria)
  // The remaining budget is the same for all users, so its total also counts records that the user can't see.
  const allFigures = book.isRestricted
    ? calculateProjectFigures(book.withHiddenRecords, criteria)
    : visibleFigures
  const rows = book
    .all(project, { where: { status, is_enabled }, keyword, order: 'sort_id' })
    .map(({ id, revision, project_name, budget }) => {
      const sumOf = (field: BudgetField) => sumCosts(visibleFigures(id), figuresByField[field])
      return {
        id,
        revision,
        project_name,
        budget,
        paid: sumOf('paid_amount'),
        payable: sumOf('payable_amount'),
        claims: sumOf('reimbursement_amount'),
        wages: sumOf('payroll_commission_amount'),
        total: sumCosts(allFigures(id), figures),
      }
    })
  // Other values of `sort_order` keep the order of the project list.
  const sortFields = { 2: 'budget', 3: 'total' } as const
  const sortField = sortFields[Number(sort_order) as 2 | 3]
  return sortField ? rows.toSorted((a, b) => b[sortField] - a[sortField]) : rows
}

/** Returns the kinds of record whose lists the user may open. Only these are listed; totals count all. */
const visibleKinds = (hasRight: Context['hasRight']) =>
  [...kinds.values()].flatMap(({ name, module }) => (module && hasRight(`${module}.show`) ? [name] : []))

export const ProjectService = {
  GetBudgetList: actionWithRight('budget_list.show', (fields, context) => {
    const budgets = listBudgets(fields, context)
    const { size, offset } = parsePage(fields)
    return {
      BudgetList: budgets
        .slice(offset, offset + size)
        .map(({ id, revision, project_name, budget, total: usedAmount, ...part }) => ({
          id,
          revision,
          project_id: id,
          project_name,
          amount: formatAmount(budget),
          total_paid: formatAmount(usedAmount),
          balance: formatAmount(budget - usedAmount),
          paid_amount: formatAmount(part.paid),
          payable_amount: formatAmount(part.payable),
          reimbursement_amount: formatAmount(part.claims),
          payroll_commission_amount: formatAmount(part.wages),
          percent: budget > 0 ? round((usedAmount / budget) * 100) : 0,
        })),
      RecordCount: budgets.length,
    }
  }),

  SaveBudget: actionWithRight(['budget_list.edit', 'budget_list.add'], ({ project_id, amount }, { book }) => {
    if (Number(amount) < 0) refuse('预算金额不能小于0')
    book.patchAsUser(project, project_id, { budget: amount })
  }),

  GetBudgetFinanceFlow: actionWithRight('budget_list.show', (fields, context) => {
    const { book, hasRight } = context
    const { id: projectId } = book.get(project, fields.project_id)
    const { size, offset } = parsePage(fields)
    // A return for one project may have been offset against the debt of another. That moves no money, but changes both
    // projects.
    const offsetKinds = hasRight('payable_list.show') ? [creditOffset.name] : []
    const rows = listRecordsInFigures(book, budgetCriteria(context), {
      projectId,
      kinds: [...visibleKinds(hasRight), ...offsetKinds],
      pageSize: size,
      offset,
    })
    return {
      FinanceFlow: rows.map(({ id, kind, date, amount, name }) => ({
        data_type: kind,
        id,
        flow_type: flowNames[kind] ?? kinds.get(kind)?.title,
        amount: formatAmount(kind === inbound.name ? -amount : amount),
        date,
        payee_name: name,
      })),
      RecordCount: rows[0]?.count ?? 0,
    }
  }),

  GetProjectFinanceFlow: actionWithRight(
    ['project_list.view', 'project_list.show'],
    ({ project_id, ...page }, { book, hasRight }) => {
      const visibleNames = visibleKinds(hasRight)
      const listedKinds = Object.keys(flowNames)
        .filter((name) => visibleNames.includes(name))
        .map((name) => kinds.get(name)!)
      if (!listedKinds.length) return { FinanceFlow: [], RecordCount: 0 }
      const where = { project_id: book.get(project, project_id).id, audit_status: auditStatuses.approved }
      const { rows, count } = book.listAcrossKinds(listedKinds, { where, order: '-date', page })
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
