import type { Actions, Context } from './actions'
import { refuse, type Request } from './books'
import { category } from './kinds/categories'
import { counterparty, subUnit, type Counterparty } from './kinds/counterparties'
import { awaitedBalance, openBalance } from './openBalances'

/** One page of the counterparties that a request asks for; the stopped ones only when it asks for them. */
function list(fields: Request, { book }: Context) {
  // A picker that has not yet heard of the book's tags names the one that it wants.
  const tag =
    fields.default_customer_type &&
    book.first(category, { category_type: 'customertype', category_name: fields.default_customer_type })
  const { rows, count } = book.list(counterparty, {
    where: {
      customer_type: fields.customer_type || (tag ? tag.id : undefined),
      category_id: fields.category_id,
      status: fields.status === '2' ? 2 : { to: 1 },
    },
    keyword: fields.keyword,
    order: 'sort_id',
    page: fields,
  })
  return { rows, count, divided: divided(rows, book) }
}

/** Which of these counterparties have sub-units. */
function divided(rows: { id: number }[], book: Context['book']): Set<number> {
  const found = book.all(subUnit, { where: { payee_id: rows.map(({ id }) => id) } })
  return new Set(found.map(({ payee_id }) => payee_id))
}

const row = ({ id, customer_name, customer_type_name, category_name, sort_id }: Counterparty) => ({
  id,
  customer_name,
  customer_type_name,
  category_name,
  sort_id,
})

export const FinanceService: Actions = {
  /** The counterparties with their balance of the kind that `add_type` names. */
  GetCustomerList: (fields, context) => {
    const { rows, count, divided } = list(fields, context)
    const { add_type } = fields
    const awaited = awaitedBalance(
      context.book,
      add_type,
      rows.map(({ id }) => id),
    )
    return {
      RecordCount: count,
      CustomerList: rows.map((party) => ({
        ...row(party),
        balance: openBalance(context.book, add_type, party.id),
        balance_toaudit: awaited.get(party.id) ?? 0,
        have_payee_project: divided.has(party.id) ? 1 : 0,
      })),
    }
  },
}

export const CustomerService: Actions = {
  GetCustomerList: (fields, context) => {
    context.need('customer_list', 'show')
    const { rows, count } = list(fields, context)
    return {
      RecordCount: count,
      CustomerList: rows.map((party) => ({ ...row(party), is_bind_weixin: party.has_bind_wx })),
    }
  },

  GetProjectList: (fields, { book }) => {
    const { rows, count } = book.list(subUnit, {
      where: { payee_id: Number(fields.payee_id) || 0 },
      keyword: fields.keyword,
      order: 'sort_id',
      page: fields,
    })
    return { RecordCount: count, ProjectList: rows }
  },

  GetProjectInfo: ({ projectId }, { book, may }) => {
    const unit = book.get(subUnit, projectId)
    return {
      ProjectInfo: {
        ...unit,
        action_list: book.actions(subUnit, unit, (operation) => may('customer_list', operation)),
      },
    }
  },

  SaveProject: ({ projectId, ...fields }, { book, need }) => {
    need('customer_list', Number(projectId) > 0 ? 'edit' : 'add')
    if (!fields.project_name) refuse('请填写子单位名称')
    book.get(counterparty, fields.payee_id)
    book.save(subUnit, fields, projectId)
  },
}
