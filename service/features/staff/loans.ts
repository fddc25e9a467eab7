import { auditStatuses, isApproved } from '../../../src/shared/approvals'
import { loanTypes, type LoanType, loanCategoryIds, loanDirections } from '../../../src/shared/loans'
import { dateTypes, sortOrderCodes } from '../../../src/shared/reports'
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
  keywordCondition,
  approvalStatusReply,
  approvalTrail,
  formatAmount,
} from '../../core'
import { expenditure } from '../../records/money/bills'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import { department, employee } from '../../records/masterData/staff'
import {
  type Loan,
  fundApply,
  loan,
  loanCategories,
  pettyCash,
  pettyCashUse,
} from '../../records/money/loans'
import { creatorName } from '../../records/office/users'

// Employee loans and petty cash have the same actions. The field `loan_type` of the request distinguishes them.

interface LoanConfig {
  loan_type: LoanType
  kind: Kind<typeof loan.shape>
  /** The kinds of record in the lists. */
  kinds: Kind<typeof loan.shape>[]
  module: 'loan_list' | 'petty_cash_list'
  ledger: 'loan' | 'petty_cash'
  /** Category of a new record that pays money to the employee, or back. */
  payoutCategory: number
  repaymentCategory: number
}
const loanConfigs: Record<LoanType, LoanConfig> = {
  [loanTypes.loan]: {
    loan_type: loanTypes.loan,
    kind: loan,
    kinds: [loan],
    module: 'loan_list',
    ledger: 'loan',
    payoutCategory: loanCategoryIds.loan,
    repaymentCategory: loanCategoryIds.repayment,
  },
  [loanTypes.pettyCash]: {
    loan_type: loanTypes.pettyCash,
    kind: pettyCash,
    kinds: [pettyCash, pettyCashUse],
    module: 'petty_cash_list',
    ledger: 'petty_cash',
    payoutCategory: loanCategoryIds.pettyCashTaken,
    repaymentCategory: loanCategoryIds.pettyCashReturned,
  },
}

/** Creates the actions for employee loans and for petty cash, and combines them: each request is handled by `loan_type`. */
function createActionsForBoth<A extends Actions>(createActions: (config: LoanConfig) => A): A {
  const [loans, cash] = [
    createActions(loanConfigs[loanTypes.loan]),
    createActions(loanConfigs[loanTypes.pettyCash]),
  ]
  return selectActions(loans, ({ loan_type }) => (loan_type === String(loanTypes.pettyCash) ? cash : loans))
}

const sortOrders: Record<number, '-add_time' | '-date' | '-last_modify_time'> = {
  [sortOrderCodes.entryTime]: '-add_time',
  [sortOrderCodes.date]: '-date',
  [sortOrderCodes.lastChange]: '-last_modify_time',
}

const isByEntryTime = ({ time_type }: RequestFields) => time_type === String(dateTypes.entryTime)

function listFilter(fields: RequestFields) {
  const period = { from: fields.start_time, to: fields.end_time }
  return {
    category_id: fields.category_id,
    employee_id: Number(fields.employee_id) || undefined,
    sponsor_id: fields.sponsor_id,
    paytype_id: fields.paytype_id,
    // Leaves out bills that should have used petty cash, but found none.
    amount: { from: 0.01 },
    ...(isByEntryTime(fields) ? { add_time: period } : { date: period }),
  }
}

/**
 * Returns the totals paid out and paid back, and the balance on the last day of the period. Only the employee and that day
 * affect the balance, not the other filters.
 */
function calculateTotals({ kinds, ledger }: LoanConfig, book: Book, fields: RequestFields) {
  // Without a requested status, only approved records count, since the others have moved no money.
  const { amount: _, ...filter } = listFilter(fields)
  const where = { ...filter, audit_status: fields.status ? undefined : auditStatuses.approved }
  const categoryIds = Object.keys(loanCategories).map(Number)
  const payoutIds = categoryIds.filter((id) => loanCategories[id]!.sign === 1)
  const repaymentIds = categoryIds.filter((id) => loanCategories[id]!.sign === -1)
  const totalsByKind = kinds.map((kind) =>
    book.totals(kind, {
      where,
      listedStatus: fields.status,
      keyword: fields.keyword,
      subtotals: {
        paidOut: ['money', { category_id: payoutIds }],
        paidBack: ['money', { category_id: repaymentIds }],
      },
    }),
  )
  const sum = (part: 'paidOut' | 'paidBack') =>
    formatAmount(totalsByKind.reduce((total, each) => total + each[part], 0))
  const lastDay = isByEntryTime(fields) ? { enteredUntil: fields.end_time } : { until: fields.end_time }
  return {
    total_loan_amount: sum('paidOut'),
    total_repayment_amount: sum('paidBack'),
    total_torepaid_amount: formatAmount(
      balance(book, ledger, { party: where.employee_id, ...lastDay }).amount,
    ),
  }
}

/** Returns a record as the list and the detail page show it. */
const toLoanReply = (record: Loan) => ({
  ...toReply(loan, record),
  category_name: loanCategories[record.category_id]?.name ?? '',
  detail: '', // the remark contains everything
  ...approvalStatusReply(record),
})

interface EmployeeBalance {
  employee_id: number
  employee_name: string
  status: number
  department_id: number
  /** Company money that the employee still has: the open loan or petty cash. */
  open_amount: number
  count: number
}

/** Returns a page of employees with their balances, the largest first. */
function listEmployeeBalances({ ledger }: LoanConfig, fields: RequestFields, book: Book) {
  const { size, offset } = parsePage(fields)
  const [matches, keyword] = keywordCondition(fields.keyword)
  const employees = book.query<EmployeeBalance>(
    `select *, count(*) over () as count from (
       select id as employee_id, fields ->> ${jsonPath(employee, 'real_name')} as employee_name, status, department_id,
         fields ->> ${jsonPath(employee, 'sort_id')} as place,
         (select yuan(total(amount)) from effects
          where book = @book and ledger = @ledger and party = records.id) as open_amount
       from records
       where book = @book and kind = 'employee' and deleted = 0 and ${matches}
         and (@status = 0 or status = @status) and (@department = 0 or department_id = @department))
     where open_amount <> 0 or not @hideZero order by open_amount desc, place, employee_id limit @size offset @offset`,
    {
      ledger,
      keyword,
      status: Number(fields.status) || 0,
      department: Number(fields.department_id) || 0,
      hideZero: fields.un_show_zero === '1' ? 1 : 0,
      size,
      offset,
    },
  )
  const departmentNames = new Map(
    book.all(department).map(({ id, department_name }) => [id, department_name]),
  )
  return {
    EmployeeList: employees.map(({ employee_id, employee_name, status, department_id, open_amount }) => ({
      employee_id,
      employee_name,
      status,
      department_name: departmentNames.get(department_id) ?? '',
      torepaid_amount: formatAmount(open_amount),
    })),
    RecordCount: employees[0]?.count ?? 0,
  }
}

/** Returns the details of a record. For petty cash used by a bill, they include the bill. */
function getLoanDetail({ kinds, module }: LoanConfig, id: string | undefined, context: Context) {
  const { book, company, hasRight, requireRight, user } = context
  const kind = kinds.find((each) => book.find(each, id, { includeDeleted: true }))
  const record = kind && book.get(kind, id, { includeDeleted: true, withCorrection: true })
  // The creator and the approvers of a record can see it without the right.
  if (!record || !book.isInvolved(record, user.id)) requireRight(`${module}.view`)
  if (!record) refuse('数据不存在或已被删除')

  const ownerBill = record.owner_id ? book.find(expenditure, record.owner_id) : undefined
  const visibleBills = ownerBill && canOpen(context, expenditure, ownerBill) ? [ownerBill] : []
  // A use of petty cash is deleted and restored only with its bill, so it isn't shown as being in the recycle bin.
  const isDeletedUse = kind === pettyCashUse && record.is_recyclebin === 1
  return {
    ...toLoanReply(record),
    ...(isDeletedUse && { is_recyclebin: 0, status: auditStatuses.rejected, status_cn: '已删除' }),
    ...createCustomFieldFormatter(book)(record),
    ...approvalTrail(book.approval(kind!, record.id)),
    user_name: creatorName(company, record),
    expenditure_list: visibleBills.map((bill) => ({
      ...toReply(expenditure, bill),
      amount: formatAmount(bill.money),
    })),
    action_list: allowedActions(book, kind!, record, hasRight),
  }
}

/** Saves a payment to an employee or a repayment. An existing record keeps its category. */
function saveLoan(
  { kind, payoutCategory, repaymentCategory, loan_type }: LoanConfig,
  { loanId, ...fields }: RequestFields,
  { book }: Context,
) {
  const isNew = !(Number(loanId) > 0)
  const options = { includeDeleted: true, withCorrection: true }
  const storedRecord = isNew ? undefined : book.find(kind, loanId, options)
  // A new record can pay out what an employee has requested.
  const fundRequest = isNew && Number(fields.relation_id) > 0 && book.get(fundApply, fields.relation_id)
  if (fundRequest && (!isApproved(fundRequest) || fundRequest.fund_type !== loan_type))
    refuse('该申请未通过审核')

  const isPayout = fields.op_type === String(loanDirections.payout)
  const newCategory = isPayout ? payoutCategory : repaymentCategory
  const category_id = isNew ? newCategory : undefined
  const relation_id = fundRequest ? fundRequest.id : undefined
  const saved = book.save(kind, { ...fields, category_id, relation_id }, loanId)
  if (saved.money <= 0) refuse('输入金额不能为0')
  if (!saved.paytype_id) refuse('请选择支付账户')
  if (saved.relation_id) requireApprovedPayout(book, saved, storedRecord)
  requireUniqueCustomFields(book, kind, saved)
  return { id: saved.id }
}

/**
 * Refuses a record that pays a fund request, if the payment goes to another employee or exceeds the requested amount. A stored
 * record that already does so can still be changed otherwise.
 */
function requireApprovedPayout(book: Book, payout: Loan, storedRecord?: Loan): void {
  const request = book.withHiddenRecords.get(fundApply, payout.relation_id, { includeDeleted: true })
  const { employee_id, employee_name } = request
  if (payout.employee_id !== employee_id && payout.employee_id !== storedRecord?.employee_id)
    refuse(`该申请只能支付给申请人${employee_name}`)
  if (payout.money > request.money && payout.money > (storedRecord?.money ?? 0))
    refuse(`金额不能大于申请金额${formatAmount(request.money)}`)
}

/** Users with one of these rights can see the petty cash balance of an employee, to pay from it, but no records. */
const payingRights: Right[] = [
  'expenditure_list.add',
  'stock_purchase_list.payment',
  'contract_list2.payment',
]

export const FinanceService = createActionsForBoth((config) => {
  const { kind, kinds, module, loan_type } = config
  return {
    GetLoanList: actionWithRight(
      [`${module}.show`, `${module}.add`, ...payingRights],
      (fields, { book, hasRight, requireRight }) => {
        const canSeeRecords = hasRight(`${module}.show`) || hasRight(`${module}.add`)
        if (!canSeeRecords) {
          // Users who pay bills get the petty cash totals of one employee, but no records.
          const isPettyCashBalance = loan_type === loanTypes.pettyCash && Number(fields.employee_id) > 0
          if (!isPettyCashBalance) requireRight(`${module}.show`)
          return {
            LoanList: [],
            RecordCount: 0,
            ...calculateTotals(config, book, { employee_id: fields.employee_id }),
          }
        }
        const { rows, count } = book.listAcrossKinds(kinds, {
          where: listFilter(fields),
          listedStatus: fields.status,
          keyword: fields.keyword,
          order: sortOrders[Number(fields.sort_order)] ?? '-add_time',
          page: fields,
        })
        const answersOf = createCustomFieldFormatter(book)
        return {
          LoanList: rows.map((row) => ({ ...toLoanReply(row), attribute: answersOf(row).attribute })),
          RecordCount: count,
          ...calculateTotals(config, book, fields),
        }
      },
    ),
    GetLoanEmployeeList: actionWithRight([`${module}.show`, `${module}.add`], (fields, { book }) => ({
      ...listEmployeeBalances(config, fields, book),
      ...calculateTotals(config, book, {}),
      fund_apply_toaudit_count: book.totals(fundApply, { where: { fund_type: loan_type } }).awaiting,
    })),
    // The right depends on the record.
    GetLoanInfo: signedInAction(({ loanId }, context) => ({
      LoanInfo: getLoanDetail(config, loanId, context),
    })),
    SaveLoan: actionWithRight(addOrEditRight(module, 'loanId'), (fields, context) =>
      saveLoan(config, fields, context),
    ),
    ...approvalActions(kind, 'loanId', {
      audit: 'AuditLoan',
      applyRevoke: 'ApplyRevokeLoan',
      auditRevoke: 'AuditRevokeLoan',
      remove: 'DeleteLoan',
    }),
  }
}) satisfies Actions
