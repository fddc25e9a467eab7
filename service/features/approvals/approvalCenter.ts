import { auditDecisions } from '../../../src/shared/approvals'
import { signedInAction, type Actions, type Context } from '../../actions'
import {
  approveOrReject,
  decideRevocation,
  displayNameSql,
  notify,
  sendSummaries,
  type DeferMessage,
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
  isAdministrator,
} from '../../core'
import { columnValue } from '../../core/kind'

// The approval center: lists the pending and the past decisions for all kinds of records.

interface ApprovalType {
  kind: Kind
  /** Whether it is about requests to revoke an approval, not about approvals. */
  isRevocation: boolean
}

/** The types of approval, by their code (`audit_type`). */
function approvalTypes(): Map<number, ApprovalType> {
  const types = new Map<number, ApprovalType>()
  for (const kind of kinds.values()) {
    if (!kind.title) continue
    if (kind.approvalCode) types.set(kind.approvalCode, { kind, isRevocation: false })
    if (kind.revocationCode) types.set(kind.revocationCode, { kind, isRevocation: true })
  }
  return types
}
const typeName = ({ kind, isRevocation }: ApprovalType, record: object = {}) =>
  `${titleOf(kind, record)}${isRevocation ? '撤销' : ''}`

interface Row {
  record: number
  code: number
  revision: number
  add_time: string
  user_name: string | null
  command?: string
  passed?: number
  waiting?: string
}

const recordColumns = `r.revision, r.add_time,
  (select ${displayNameSql('u')} from main.records u where u.id = r.user_id)
    as user_name`

/** Converts a record into a row of the three lists. The amount is masked for users who can't see it. */
function toApprovalRow(
  { record, revision, code, add_time, user_name }: Row,
  type: ApprovalType,
  { book, user }: Context,
) {
  const values = book.get(type.kind, record, { includeDeleted: true, withCorrection: true })
  const amount = columnValue(type.kind, values, 'amount')
  const date = columnValue(type.kind, values, 'date')
  const visibleAmount = () =>
    canSeeAmount(book, type.kind, values, () => sessions.rightsInBook(user, book.id))
      ? formatAmount(Number(amount))
      : maskedAmount
  return {
    id: record,
    target_id: record,
    revision,
    audit_type: code,
    // An approval form is shown with the name of its template.
    audit_type_cn: (type.kind.templateField && values[type.kind.nameField!]) || typeName(type, values),
    data_type: values[type.kind.variantField ?? ''] ?? 0,
    date: String(date || add_time).slice(0, 10),
    amount: amount === undefined ? '' : visibleAmount(),
    remark: remarkOf(values),
    payee_name: values.payee_name ?? '',
    sponsor_name: values.sponsor_name || values.employee_name || '',
    user_name: user_name ?? '',
    add_time,
  }
}

/**
 * Returns one page of approvals, the newest record first. `source` is an SQL query that selects `record`, `book` and `code`,
 * with `@user` for the user's id. `values` are its other parameters.
 */
function listApprovals(
  context: Context,
  fields: RequestFields,
  source: string,
  values: Record<string, number> = {},
) {
  const { book, user } = context
  const code = Number(fields.audit_type) || 0 // 0 selects all types of approval
  const { size, offset } = parsePage(fields)
  const where = `where book = @book${code ? ' and code = @code' : ''}`
  const parameters = { user: user.id, code, ...values }
  const rows = book.query<Row>(
    `select a.*, ${recordColumns} from (select * from (${source}) ${where} order by record desc, code limit @size offset @offset) a
     join records r on r.id = a.record order by a.record desc, a.code`,
    { ...parameters, size, offset },
  )
  const [{ count }] = book.query<{ count: number }>(
    `select count(*) as count from (${source}) ${where}`,
    parameters,
  ) as [{ count: number }]
  const types = approvalTypes()
  return {
    RecordCount: count,
    rows: rows.flatMap((row) => {
      const type = types.get(row.code)
      return type ? [{ ...toApprovalRow(row, type, context), row }] : []
    }),
  }
}

/** Selects the approvals that the user has to decide now. */
const pendingForUser = 'select distinct record, book, code from awaited where user_id = @user and now = 1'

export const UserService = {
  GetAuditCenterNav: signedInAction((_, { book, user }) => {
    const pendingCounts = book.query<{ code: number; count: number }>(
      `select code, count(*) as count from (${pendingForUser}) where book = @book group by code`,
      { user: user.id },
    )
    const countOf = (code: number) => pendingCounts.find((row) => row.code === code)?.count ?? 0
    return {
      total_todo_count: pendingCounts.reduce((sum, { count }) => sum + count, 0),
      // Revocations are rare, so their types are only listed while there are any.
      AuditTypeNav: [...approvalTypes()]
        .filter(([code, { isRevocation }]) => !isRevocation || countOf(code) > 0)
        .toSorted(([a], [b]) => a - b)
        .map(([audit_type_id, type]) => ({
          audit_type_id,
          audit_type_name: typeName(type),
          todo_count: countOf(audit_type_id),
        })),
    }
  }),

  GetTodoList: signedInAction((fields, context) => {
    const { rows, RecordCount } = listApprovals(context, fields, pendingForUser)
    return { RecordCount, TodoList: rows.map(({ row: _, ...item }) => item) }
  }),

  GetDoneList: signedInAction((fields, context) => {
    const decision = Number(fields.status) || 0 // a code from `auditDecisions`, or 0 for all decisions
    const decided = `select id as decision, record, book, code, command, passed from decided where user_id = @user
      and @decision in (0, iif(passed, ${auditDecisions.approve}, ${auditDecisions.reject}))`
    const { rows, RecordCount } = listApprovals(context, fields, decided, { decision })
    return {
      RecordCount,
      DoneList: rows.map(({ row, ...item }) => ({
        ...item,
        operate_command: row.passed ? '通过' : '驳回',
      })),
    }
  }),

  /**
   * Lists all pending approvals for the administrator. Other users get those of the records that they have created, and those
   * in which they take part as approvers.
   */
  GetAllTodoList: signedInAction((fields, context) => {
    // `awaited` contains all pending decisions. `now` is 0 for approvers whose turn comes later.
    const pending = `select record, book, code, group_concat(name, '、') as waiting from (
        select turn.record, turn.book, turn.code,
          (select ${displayNameSql('approver')} from main.records approver
           where approver.id = turn.user_id) as name
        from awaited turn
        where turn.now = 1 and (@all = 1
          or exists (select 1 from awaited where record = turn.record and user_id = @user)
          or exists (select 1 from decided where record = turn.record and user_id = @user)
          or exists (select 1 from main.records where id = turn.record and user_id = @user))
        group by turn.record, turn.code, turn.user_id)
      group by record, code`
    const { rows, RecordCount } = listApprovals(context, fields, pending, {
      all: isAdministrator(context.user) ? 1 : 0,
    })
    return {
      RecordCount,
      TodoList: rows.map(({ row, ...item }) => ({ ...item, status_cn: `待${row.waiting}审核` })),
    }
  }),
} satisfies Actions

export const FinanceService = {
  /** Approves or rejects several records. If one of them is refused, none is changed. */
  AccountBatchAudit: signedInAction(({ op_type: auditType, remark, todo_list }, { book, user }) => {
    const items = parseList(todo_list ?? '', 'todo_list')
    if (!items.length) refuse('请选择待审核账单')
    const types = approvalTypes()
    const decide = (deferApproval: DeferMessage) => {
      for (const { audit_type, target_id } of items) {
        const type = types.get(Number(audit_type)) ?? refuse('该类型暂不支持批量审核')
        const id = Number(target_id)
        const decision = { auditType, remark }
        try {
          if (type.isRevocation) decideRevocation(book, type.kind, id, decision)
          else approveOrReject(book, type.kind, id, decision, { deferApproval })
        } catch (error) {
          if (!(error instanceof Refusal)) throw error
          // If the record isn't pending for the user any more, `changed` makes the app reload the list.
          const [isPending] = book.query(`${pendingForUser} and record = @id`, { user: user.id, id })
          const changed = !isPending && { changed: id }
          const record = book.find(type.kind, id, { includeDeleted: true, withCorrection: true })
          const details = [String(record?.date ?? '').slice(0, 10), record?.payee_name]
          const recordLabel = [typeName(type), ...details].filter(Boolean).join(' ')
          refuse(`${items.length > 1 ? `${recordLabel}：` : ''}${error.message}`, {
            ...changed,
            ...error.payload,
          })
        }
      }
    }
    // Otherwise a rejection could get lost among the messages about approved records.
    sendSummaries(decide, (reader, count) =>
      notify(book.withHiddenRecords, reader, {
        title: `${count}条单据已审核`,
        text: [`审核人：${book.actor.user.name}`, ...(remark ? [`审核意见：${remark}`] : [])],
      }),
    )
  }),
} satisfies Actions
