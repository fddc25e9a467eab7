import {
  type Actions,
  type Context,
  selectActions,
  approvalActions,
  signedInAction,
  actionWithRight,
  canOpen,
  addOrEditRight,
} from '../../actions'
import {
  type Book,
  type Kind,
  type RequestFields,
  type Right,
  allowedActions,
  balance,
  jsonPath,
  refuse,
  toReply,
  parsePage,
  toSearchTerm,
  approvalStatusText,
  approvalTrail,
  user as users,
  formatAmount,
} from '../../core'
import { expenditure } from '../../records/money/bills'
import { answered, checkAnswers } from '../../records/basics/answers'
import { department, employee } from '../../records/basics/staff'
import {
  type Loan,
  fundApply,
  loan,
  loanCategories,
  pettyCash,
  pettyCashUse,
} from '../../records/money/loans'

// Staff loans and petty cash answer the same actions; `loan_type` says which is meant.

interface Family {
  loan_type: 1 | 2
  kind: Kind<typeof loan.shape>
  /** All that its lists hold. */
  kinds: Kind<typeof loan.shape>[]
  module: 'loan_list' | 'petty_cash_list'
  ledger: 'loan' | 'petty_cash'
  /** What a new record is: money to the employee, and back. */
  out: number
  back: number
}
const families: Record<1 | 2, Family> = {
  1: { loan_type: 1, kind: loan, kinds: [loan], module: 'loan_list', ledger: 'loan', out: 1, back: 2 },
  2: {
    loan_type: 2,
    kind: pettyCash,
    kinds: [pettyCash, pettyCashUse],
    module: 'petty_cash_list',
    ledger: 'petty_cash',
    out: 3,
    back: 5,
  },
}

/** The actions of both families under one name each. */
function ofBoth<A extends Actions>(make: (family: Family) => A): A {
  const [loans, cash] = [make(families[1]), make(families[2])]
  return selectActions(loans, ({ loan_type }) => (loan_type === '2' ? cash : loans))
}

const orders: Record<number, '-add_time' | '-date' | '-last_modify_time'> = {
  1: '-add_time',
  2: '-date',
  3: '-last_modify_time',
}

function criteria(fields: RequestFields) {
  const period = { from: fields.start_time, to: fields.end_time }
  return {
    category_id: fields.category_id,
    audit_status: fields.status,
    employee_id: Number(fields.employee_id) || undefined,
    sponsor_id: fields.sponsor_id,
    paytype_id: fields.paytype_id,
    // A bill that found no petty cash left has used none.
    amount: { from: 0.01 },
    ...(fields.time_type === '2' ? { add_time: period } : { date: period }),
  }
}

/** What the employees asked for have got and given back, and what they still hold: only they change that. */
function totals({ kinds, ledger }: Family, book: Book, fields: RequestFields) {
  const { audit_status, amount: _, ...asked } = criteria(fields)
  const where = { ...asked, audit_status: Number(audit_status) || 3 }
  const of = (sign: 1 | -1) =>
    Object.keys(loanCategories)
      .map(Number)
      .filter((each) => loanCategories[each]!.sign === sign)
  const sums = kinds.map((kind) =>
    book.totals(kind, {
      where,
      keyword: fields.keyword,
      subtotals: { out: ['money', { category_id: of(1) }], back: ['money', { category_id: of(-1) }] },
    }),
  )
  const sum = (part: 'out' | 'back') => formatAmount(sums.reduce((all, each) => all + each[part], 0))
  return {
    total_loan_amount: sum('out'),
    total_repayment_amount: sum('back'),
    total_torepaid_amount: formatAmount(balance(book, ledger, { party: where.employee_id }).amount),
  }
}

/** A record as lists and its detail show it. */
const shownLoan = (record: Loan) => ({
  ...toReply(loan, record),
  category_name: loanCategories[record.category_id]?.name ?? '',
  detail: '', // its remark tells all
  status: record.audit_status,
  status_cn: approvalStatusText(record),
})

interface Holder {
  employee_id: number
  employee_name: string
  status: number
  department_id: number
  held: number
  count: number
}

/** The staff with what each of them still holds, whoever holds most first. */
function holders({ ledger }: Family, fields: RequestFields, book: Book) {
  const { size, offset } = parsePage(fields)
  const found = book.query<Holder>(
    `select *, count(*) over () as count from (
       select id as employee_id, fields ->> ${jsonPath(employee, 'real_name')} as employee_name, status, department_id,
         fields ->> ${jsonPath(employee, 'sort_id')} as place,
         (select yuan(total(amount)) from effects
          where book = @book and ledger = @ledger and party = records.id) as held
       from records
       where book = @book and kind = 'employee' and deleted = 0 and instr(words, @keyword) > 0
         and (@status = 0 or status = @status) and (@department = 0 or department_id = @department))
     where held <> 0 or not @zero order by held desc, place, employee_id limit @size offset @offset`,
    {
      ledger,
      keyword: toSearchTerm(fields.keyword),
      status: Number(fields.status) || 0,
      department: Number(fields.department_id) || 0,
      zero: fields.un_show_zero === '1' ? 1 : 0,
      size,
      offset,
    },
  )
  const names = new Map(book.all(department).map((each) => [each.id, each.department_name]))
  return {
    EmployeeList: found.map(({ employee_id, employee_name, status, department_id, held }) => ({
      employee_id,
      employee_name,
      status,
      department_name: names.get(department_id) ?? '',
      torepaid_amount: formatAmount(held),
    })),
    RecordCount: found[0]?.count ?? 0,
  }
}

/** One record; what a bill has used stands among the petty cash. */
function detail({ kinds, module }: Family, id: string | undefined, context: Context) {
  const { book, company, hasRight, requireRight, user } = context
  const kind = kinds.find((each) => book.find(each, id, true))
  const record = kind && book.get(kind, id, true)
  if (!record || !book.isInvolved(record, user.id)) requireRight(`${module}.view`)
  if (!record) refuse('数据不存在或已被删除')

  const maker = company.find(users, record.user_id, true)
  const paid = record.owner_id ? book.find(expenditure, record.owner_id) : undefined
  const bill = paid && canOpen(context, expenditure, paid) ? paid : undefined
  // What belongs to a bill comes back with it, and not by itself.
  const isGone = kind === pettyCashUse && record.is_recyclebin === 1
  return {
    ...shownLoan(record),
    ...(isGone && { is_recyclebin: 0, status: 2, status_cn: '已删除' }),
    ...answered(book)(record),
    ...approvalTrail(book.approval(kind!, record.id)),
    user_name: maker?.real_name || maker?.user_name || '',
    expenditure_list: [bill].flatMap((each) =>
      each ? [{ ...toReply(expenditure, each), amount: formatAmount(each.money) }] : [],
    ),
    action_list: allowedActions(book, kind!, record, hasRight),
  }
}

/** Gives money to an employee, or takes it back. A record stays what it once was. */
function save(
  { kind, out, back, loan_type }: Family,
  { loanId, ...fields }: RequestFields,
  { book }: Context,
) {
  const isNew = !(Number(loanId) > 0)
  const applied = isNew && Number(fields.relation_id) > 0 && book.get(fundApply, fields.relation_id)
  if (applied && (applied.audit_status !== 3 || applied.fund_type !== loan_type)) refuse('该申请未通过审核')
  const category_id = isNew ? (fields.op_type === '1' ? out : back) : undefined
  const relation_id = applied ? applied.id : undefined
  const saved = book.save(kind, { ...fields, category_id, relation_id }, loanId)
  if (saved.money <= 0) refuse('输入金额不能为0')
  if (!saved.paytype_id) refuse('请选择支付账户')
  checkAnswers(book, kind, saved)
  return { id: saved.id }
}

/** Whoever pays for an employee learns how much petty cash there is to pay from, and nothing else. */
const payers: Right[] = ['expenditure_list.add', 'stock_purchase_list.payment', 'contract_list2.payment']

export const FinanceService = ofBoth((family) => {
  const { kind, kinds, module, loan_type } = family
  return {
    GetLoanList: actionWithRight(
      [`${module}.show`, `${module}.add`, ...payers],
      (fields, { book, hasRight, requireRight }) => {
        if (!hasRight(`${module}.show`) && !hasRight(`${module}.add`)) {
          if (loan_type === 1 || !(Number(fields.employee_id) > 0)) requireRight(`${module}.show`)
          return {
            LoanList: [],
            RecordCount: 0,
            ...totals(family, book, { employee_id: fields.employee_id }),
          }
        }
        const { rows, count } = book.listAcrossKinds(kinds, {
          where: criteria(fields),
          keyword: fields.keyword,
          order: orders[Number(fields.sort_order)] ?? '-add_time',
          page: fields,
        })
        const answersOf = answered(book)
        return {
          LoanList: rows.map((row) => ({ ...shownLoan(row), attribute: answersOf(row).attribute })),
          RecordCount: count,
          ...totals(family, book, fields),
        }
      },
    ),
    GetLoanEmployeeList: actionWithRight([`${module}.show`, `${module}.add`], (fields, { book }) => ({
      ...holders(family, fields, book),
      ...totals(family, book, {}),
      fund_apply_toaudit_count: book.totals(fundApply, { where: { fund_type: loan_type } }).awaiting,
    })),
    // Who may see it follows from the record.
    GetLoanInfo: signedInAction(({ loanId }, context) => ({ LoanInfo: detail(family, loanId, context) })),
    SaveLoan: actionWithRight(addOrEditRight(module, 'loanId'), (fields, context) =>
      save(family, fields, context),
    ),
    ...approvalActions(kind, 'loanId', {
      audit: 'AuditLoan',
      applyRevoke: 'ApplyRevokeLoan',
      auditRevoke: 'AuditRevokeLoan',
      remove: 'DeleteLoan',
    }),
  }
}) satisfies Actions
