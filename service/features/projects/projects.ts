import { isSettingOn } from '../../../src/shared/settings'
import { projectFigureBases } from '../../../src/shared/profit'
import { projectPositions } from '../../../src/shared/projects'
import { type Actions, type Context, signedInAction, actionWithRight, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  allowedActions,
  moduleOf,
  refuse,
  sortNumberOrder,
  toReply,
  formatAmount,
  formatAmounts,
} from '../../core'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import { type Project, project } from '../../records/masterData/projects'
import { grantNewShop, accessibleShopIds } from '../../records/members/shops'
import {
  type ProfitFigures,
  calculateProjectFigures,
  calculateProfit,
} from '../../records/money/profitFigures'
import { type ProfitFigure, type ProfitBasis, profitBases } from '../../records/money/profitTerms'

/** Sent for a missing date. */
const noDate = '1900-01-01'
const dateFields = ({ begin_date, end_date }: Project) => ({
  begin_date: begin_date || noDate,
  end_date: end_date || noDate,
})

/** Returns the basis of a project's figures. If the page requests none, the company's setting applies. */
export const projectProfitBasis = ({ settings }: Context, requested?: string): ProfitBasis =>
  Number(requested || settings.project_detail_show_type) === projectFigureBases.payment
    ? profitBases.payment
    : profitBases.deal

/** Returns whether the figures of projects include stock movements that don't belong to an order. */
export const includesStockMovements = ({ settings }: Context) =>
  isSettingOn(settings, 'project_include_inoutbound')

const totalFields = (figures: ProfitFigures) => ({
  profit_sum: formatAmount(calculateProfit(figures)),
  income_sum: formatAmount(figures.total_income + figures.total_inbound),
  expenditure_sum: formatAmount(figures.total_expense + figures.total_outbound + figures.total_charge_amount),
})

/**
 * Returns the `sort_id` of a new project: the last, the first, or the typed one. If it is the first, other projects are
 * moved to free it.
 */
function newSortId(book: Book, { position, sort_id }: RequestFields): string | undefined {
  if (position === String(projectPositions.last)) {
    const [lastProject] = book.withHiddenRecords.all(project, { order: '-sort_id', limit: 1 })
    // Forms suggest the number 99, so the last place is at least that.
    return String(Math.max((lastProject?.sort_id ?? 0) + 1, 99))
  }
  if (position !== String(projectPositions.first)) return sort_id
  freeFirstPlace(book)
  return '1'
}

/** Frees the first place in the list: the projects there move on by one, until there is a gap. */
function freeFirstPlace(book: Book): void {
  const projects = book.withHiddenRecords.all(project, { where: { sort_id: { from: 1 } }, order: 'sort_id' })
  let place = 1
  for (const { id, sort_id } of projects) {
    if (sort_id > place) break
    place++
    book.patch(project, id, { sort_id: place })
  }
}

/** Returns the right to edit or delete the requested project. Shops have rights of their own. */
const projectRight =
  (operation: 'edit' | 'delete') =>
  ({ projectId }: RequestFields, { book }: Context): Right =>
    `${moduleOf(project, book.find(project, projectId))}.${operation}`
const saveRight = (fields: RequestFields, context: Context): Right =>
  Number(fields.projectId) > 0 ? projectRight('edit')(fields, context) : `${moduleOf(project, fields)}.add`

export const ProjectService = {
  /**
   * Lists projects for all users. Only the project list (`is_list`) contains their profit, and only with the right to see
   * it.
   */
  GetProjectList: signedInAction((fields, context) => {
    const { book, hasRight } = context
    const { status, is_enabled, is_shop, keyword } = fields
    // A list of shops contains only those in which the user works. The picker for a default shop lists all.
    const listsOwnShops = is_shop === '1' && fields.is_default !== '1'
    const where = {
      status,
      is_enabled,
      is_shop,
      id: listsOwnShops ? accessibleShopIds(context) : undefined,
    }
    const { rows, count } = book.list(project, { where, keyword, order: sortNumberOrder, page: fields })
    const formatCustomFields = createCustomFieldFormatter(book)
    const showsProfit = fields.is_list === '1' && hasRight('project_list.show')
    const criteria = {
      basis: projectProfitBasis(context),
      includesOtherStockMovements: includesStockMovements(context),
    }
    return {
      ProjectList: rows.map((row) => ({
        id: row.id,
        project_name: row.project_name,
        ...dateFields(row),
        status: row.status,
        is_enabled: row.is_enabled,
        sort_id: row.sort_id,
        remark: row.remark,
        add_time: row.add_time,
        attribute: formatCustomFields(row).attribute,
        ...(showsProfit && totalFields(calculateProjectFigures(book, criteria, row.id)(row.id))),
      })),
      RecordCount: count,
    }
  }),

  GetProjectInfo: viewAction(project, 'projectId', (found, context, fields) => {
    const { book } = context
    const basis = projectProfitBasis(context, fields.project_detail_show_type)
    const includesOtherStockMovements = includesStockMovements(context)
    const criteria = { ...fields, keyword: '', basis, includesOtherStockMovements }
    const figures = calculateProjectFigures(book, criteria, found.id)(found.id)
    // By the day of payment, only the open amount of debts counts.
    const debtFigures: ProfitFigure[] = ['total_receivable', 'total_payable']
    const openDebtCriteria = { ...criteria, basis: profitBases.payment, figures: debtFigures }
    const openDebts = calculateProjectFigures(book, openDebtCriteria, found.id)(found.id)
    return {
      ProjectInfo: {
        ...toReply(project, found),
        ...dateFields(found),
        ...createCustomFieldFormatter(book)(found),
        action_list: allowedActions(book, project, found, context.hasRight),
      },
      ...formatAmounts(figures),
      ...totalFields(figures),
      receivable_sum: formatAmount(openDebts.total_receivable),
      topay_sum: formatAmount(openDebts.total_payable + figures.total_payroll + figures.total_reimbursement),
      total_profit: formatAmount(figures.total_income - figures.total_expense),
      total_receivablepayable: formatAmount(figures.total_receivable - figures.total_payable),
      project_include_inoutbound: includesOtherStockMovements ? 1 : 0,
    }
  }),

  SaveProject: actionWithRight(saveRight, ({ projectId, ...fields }, context) => {
    const { book } = context
    const isNew = !(Number(projectId) > 0)
    const sort_id = isNew ? newSortId(book, fields) : fields.sort_id
    // Only a new project can become a shop. It stays one.
    const is_shop = isNew ? fields.is_shop : undefined
    const saved = book.save(project, { ...fields, is_shop, sort_id }, projectId)
    requireUniqueCustomFields(book, project, saved)
    if (isNew && saved.is_shop) grantNewShop(context, saved.id)
    return { id: saved.id }
  }),

  DeleteProject: actionWithRight(projectRight('delete'), ({ projectId }, { book }) => {
    const { id, is_shop } = book.get(project, projectId)
    if (book.isInUse(project, id))
      refuse(
        is_shop ? '该门店已有账单记录,不能删除' : '该项目已有账单记录,不能删除。如不再使用,可以将其停用。',
      )
    book.remove(project, id)
  }),
} satisfies Actions
