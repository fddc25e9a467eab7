import { type Actions, type Context, signedInAction, actionWithRight, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  allowedActions,
  moduleOf,
  refuse,
  toReply,
  formatAmount,
  formatAmounts,
} from '../../core'
import { answered, checkAnswers } from '../../records/basics/answers'
import { type Project, project } from '../../records/basics/projects'
import { keepShop, shopsOf } from '../../records/members/shops'
import { type Figures, figuresOf, periodProfit } from '../../records/money/figures'
import type { Figure, View } from '../../records/money/terms'

const noDate = '1900-01-01'
const dates = ({ begin_date, end_date }: Project) => ({
  begin_date: begin_date || noDate,
  end_date: end_date || noDate,
})

/** What a company's figures of projects go by, unless a page says otherwise. */
export const viewOf = ({ settings }: Context, asked?: string): View =>
  Number(asked || settings.project_detail_show_type) === 2 ? 2 : 1
export const countsInOut = ({ settings }: Context) => settings.project_include_inoutbound === 1

const sums = (figures: Figures) => ({
  profit_sum: formatAmount(periodProfit(figures)),
  income_sum: formatAmount(figures.total_income + figures.total_inbound),
  expenditure_sum: formatAmount(figures.total_expense + figures.total_outbound + figures.total_charge_amount),
})

/** Where a new project stands in the list: before all others, behind them, or at the place that was typed. */
function placeOf(book: Book, { position, sort_id }: RequestFields): string | undefined {
  if (position === '1') {
    const last = book.all(project, { order: '-sort_id', limit: 1 })[0]
    return String(Math.max(last?.sort_id ?? 0, 98) + 1)
  }
  if (position !== '2') return sort_id
  // Whoever stands there moves on, and whoever stands in the way of that.
  let place = 1
  for (const each of book.unrestricted.all(project, { where: { sort_id: { from: 1 } }, order: 'sort_id' })) {
    if (each.sort_id > place) break
    book.patch(project, each.id, { sort_id: ++place })
  }
  return '1'
}

/** Shops are added, changed and deleted with their own rights. */
const rightTo =
  (operation: 'edit' | 'delete') =>
  ({ projectId }: RequestFields, { book }: Context): Right =>
    `${moduleOf(project, book.find(project, projectId))}.${operation}`
const savingOf = (fields: RequestFields, context: Context): Right =>
  Number(fields.projectId) > 0 ? rightTo('edit')(fields, context) : `${moduleOf(project, fields)}.add`

export const ProjectService = {
  /** Everybody may choose a project; what it has earned is told in the list of projects. */
  GetProjectList: signedInAction((fields, context) => {
    const { book, hasRight } = context
    const { status, is_enabled, is_shop, keyword } = fields
    // Who asks for shops sees those in which he works; to choose a default among, all.
    const id = is_shop === '1' && fields.is_default !== '1' ? shopsOf(context) : undefined
    const where = { status, is_enabled, is_shop, id }
    const { rows, count } = book.list(project, { where, keyword, order: 'sort_id', page: fields })
    const answersOf = answered(book)
    const earns = fields.is_list === '1' && hasRight('project_list.show')
    const asked = { view: viewOf(context), inOut: countsInOut(context) }
    return {
      ProjectList: rows.map((row) => ({
        id: row.id,
        project_name: row.project_name,
        ...dates(row),
        status: row.status,
        is_enabled: row.is_enabled,
        sort_id: row.sort_id,
        remark: row.remark,
        add_time: row.add_time,
        attribute: answersOf(row).attribute,
        ...(earns && sums(figuresOf(book, asked, row.id)(row.id))),
      })),
      RecordCount: count,
    }
  }),

  GetProjectInfo: viewAction(project, 'projectId', (found, context, fields) => {
    const { book } = context
    const view = viewOf(context, fields.project_detail_show_type)
    const inOut = countsInOut(context)
    const asked = { ...fields, keyword: '', view, inOut }
    const figures = figuresOf(book, asked, found.id)(found.id)
    const owed: Figure[] = ['total_receivable', 'total_payable']
    const open = figuresOf(book, { ...asked, view: 2, figures: owed }, found.id)(found.id)
    return {
      ProjectInfo: {
        ...toReply(project, found),
        ...dates(found),
        ...answered(book)(found),
        action_list: allowedActions(book, project, found, context.hasRight),
      },
      ...formatAmounts(figures),
      ...sums(figures),
      receivable_sum: formatAmount(open.total_receivable),
      topay_sum: formatAmount(open.total_payable + figures.total_payroll + figures.total_reimbursement),
      total_profit: formatAmount(figures.total_income - figures.total_expense),
      total_receivablepayable: formatAmount(figures.total_receivable - figures.total_payable),
      project_include_inoutbound: inOut ? 1 : 0,
    }
  }),

  SaveProject: actionWithRight(savingOf, ({ projectId, ...fields }, context) => {
    const { book } = context
    const isNew = !(Number(projectId) > 0)
    const sort_id = isNew ? placeOf(book, fields) : fields.sort_id
    // What is a shop stays one, and nothing else becomes one.
    const is_shop = isNew ? fields.is_shop : undefined
    const saved = book.save(project, { ...fields, is_shop, sort_id }, projectId)
    checkAnswers(book, project, saved)
    if (isNew && saved.is_shop) keepShop(context, saved.id)
    return { id: saved.id }
  }),

  DeleteProject: actionWithRight(rightTo('delete'), ({ projectId }, { book }) => {
    const { id, is_shop } = book.get(project, projectId)
    if (book.isInUse(project, id))
      refuse(
        is_shop ? '该门店已有账单记录,不能删除' : '该项目已有账单记录,不能删除。如不再使用,可以将其停用。',
      )
    book.remove(project, id)
  }),
} satisfies Actions
