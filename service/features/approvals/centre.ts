import { signedInAction, type Actions, type Context } from '../../actions'
import {
  approveOrReject,
  decideRevocation,
  displayNameSql,
  maskedAmount,
  kinds,
  parseList,
  remarkOf,
  Refusal,
  refuse,
  canSeeAmount,
  sessions,
  parsePage,
  titleOf,
  formatAmount,
  type Kind,
  type RequestFields,
} from '../../core'

// The approval centre: what waits for somebody, whatever kind of record it is, and what was decided.

interface Type {
  kind: Kind
  /** Its requests to take back what was approved. */
  revokes: boolean
}

/** What waits for approval, by the codes of the approval centre. */
function types(): Map<number, Type> {
  const known = new Map<number, Type>()
  for (const kind of kinds.values()) {
    if (!kind.title) continue
    if (kind.approvalCode) known.set(kind.approvalCode, { kind, revokes: false })
    if (kind.revocationCode) known.set(kind.revocationCode, { kind, revokes: true })
  }
  return known
}
const nameOf = ({ kind, revokes }: Type, record: object = {}) =>
  `${titleOf(kind, record)}${revokes ? '撤销' : ''}`

interface Row {
  record: number
  code: number
  revision: number
  date: string | null
  amount: number | null
  add_time: string
  fields: string
  user_name: string | null
  command?: string
  passed?: number
  waiting?: string
}

const opened = `r.revision, r.date, r.amount, r.add_time, r.fields,
  (select ${displayNameSql('u')} from main.records u where u.id = r.user_id)
    as user_name`

/** A record as the rows of the three lists tell it. */
function shown(
  { record, revision, code, date, amount, add_time, fields, user_name }: Row,
  type: Type,
  { book, user }: Context,
) {
  const values = JSON.parse(fields)
  const sees = () => canSeeAmount(book, type.kind, values, () => sessions.rightsInBook(user, book.id))
  return {
    id: record,
    target_id: record,
    revision,
    audit_type: code,
    // A form goes by the name of its template.
    audit_type_cn: (type.kind.templateField && values[type.kind.nameField!]) || nameOf(type, values),
    data_type: values[type.kind.variantField ?? ''] ?? 0,
    date: (date || add_time).slice(0, 10),
    amount: amount === null ? '' : sees() ? formatAmount(amount) : maskedAmount,
    remark: remarkOf(values),
    payee_name: values.payee_name ?? '',
    sponsor_name: values.sponsor_name || values.employee_name || '',
    user_name: user_name ?? '',
    add_time,
  }
}

/** One page of what a table of approvals holds for the user, the latest record first. */
function list(context: Context, fields: RequestFields, from: string, values: Record<string, number> = {}) {
  const { book, user } = context
  const code = Number(fields.audit_type) || 0
  const { size, offset } = parsePage(fields)
  const where = `where book = @book${code ? ' and code = @code' : ''}`
  const bound = { user: user.id, code, ...values }
  const rows = book.query<Row>(
    `select a.*, ${opened} from (select * from (${from}) ${where} order by record desc, code limit @size offset @offset) a
     join records r on r.id = a.record order by a.record desc, a.code`,
    { ...bound, size, offset },
  )
  const [{ count }] = book.query<{ count: number }>(
    `select count(*) as count from (${from}) ${where}`,
    bound,
  ) as [{ count: number }]
  const known = types()
  return {
    RecordCount: count,
    rows: rows.flatMap((row) => {
      const type = known.get(row.code)
      return type ? [{ ...shown(row, type, context), row }] : []
    }),
  }
}

const mine = 'select distinct record, book, code from awaited where user_id = @user and now = 1'

export const UserService = {
  GetAuditCenterNav: signedInAction((_, { book, user }) => {
    const waiting = book.query<{ code: number; count: number }>(
      `select code, count(*) as count from (${mine}) where book = @book group by code`,
      { user: user.id },
    )
    const countOf = (code: number) => waiting.find((each) => each.code === code)?.count ?? 0
    return {
      total_todo_count: waiting.reduce((sum, { count }) => sum + count, 0),
      // Requests to take something back are rare: they show while there are any.
      AuditTypeNav: [...types()]
        .filter(([code, { revokes }]) => !revokes || countOf(code) > 0)
        .toSorted(([a], [b]) => a - b)
        .map(([audit_type_id, type]) => ({
          audit_type_id,
          audit_type_name: nameOf(type),
          todo_count: countOf(audit_type_id),
        })),
    }
  }),

  GetTodoList: signedInAction((fields, context) => {
    const { rows, RecordCount } = list(context, fields, mine)
    return { RecordCount, TodoList: rows.map(({ row: _, ...each }) => each) }
  }),

  GetDoneList: signedInAction((fields, context) => {
    const passed = ['', 1, 0][Number(fields.status) || 0]
    const done = `select id as decision, record, book, code, command, passed from decided where user_id = @user
      ${passed === '' ? '' : 'and passed = @passed'}`
    const { rows, RecordCount } = list(context, fields, done, { passed: Number(passed) })
    return {
      RecordCount,
      DoneList: rows.map(({ row, ...each }) => ({
        ...each,
        operate_command: row.passed ? '通过' : '驳回',
      })),
    }
  }),

  /** All that is on its way: for the administrator, its makers, and those who take part in deciding. */
  GetAllTodoList: signedInAction((fields, context) => {
    const pending = `select record, book, code, group_concat(name, '、') as waiting from (
        select a.record, a.book, a.code,
          (select ${displayNameSql('u')} from main.records u
           where u.id = a.user_id) as name
        from awaited a
        where a.now = 1 and (@all = 1 or exists (select 1 from awaited w where w.record = a.record and w.user_id = @user)
          or exists (select 1 from decided d where d.record = a.record and d.user_id = @user)
          or exists (select 1 from main.records m where m.id = a.record and m.user_id = @user))
        group by a.record, a.code, a.user_id)
      group by record, code`
    const { rows, RecordCount } = list(context, fields, pending, {
      all: context.user.user_type === 1 ? 1 : 0,
    })
    return {
      RecordCount,
      TodoList: rows.map(({ row, ...each }) => ({ ...each, status_cn: `待${row.waiting}审核` })),
    }
  }),
} satisfies Actions

export const FinanceService = {
  /** Decides on several records at once: all of them, or none. */
  AccountBatchAudit: signedInAction(({ op_type, remark, todo_list }, { book, user }) => {
    const asked = parseList(todo_list ?? '', 'todo_list')
    if (!asked.length) refuse('请选择待审核账单')
    const known = types()
    for (const { audit_type, target_id } of asked) {
      const type = known.get(Number(audit_type)) ?? refuse('该类型暂不支持批量审核')
      const id = Number(target_id)
      const decision = { auditType: op_type, remark }
      try {
        if (type.revokes) decideRevocation(book, type.kind, id, decision)
        else approveOrReject(book, type.kind, id, decision)
      } catch (error) {
        if (!(error instanceof Refusal)) throw error
        // What doesn't wait for him any more is no longer what his list shows.
        const [waits] = book.query(`${mine} and record = @id`, { user: user.id, id })
        const changed = !waits && { changed: id }
        const { date = '', payee_name = '' } = (book.find(type.kind, id, true) ?? {}) as Record<
          string,
          string
        >
        const which = [nameOf(type), date.slice(0, 10), payee_name].filter(Boolean).join(' ')
        refuse(`${asked.length > 1 ? `${which}：` : ''}${error.message}`, { ...changed, ...error.payload })
      }
    }
  }),
} satisfies Actions
