import { billRelationTypes } from '../../../src/shared/bills'
import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  canOpen,
  addOrEditRight,
} from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  accountBook,
  money,
  refuse,
  round,
  formatAmount,
} from '../../core'
import { type Bill, type BillSide, billSides } from '../../records/money/bills'
import { requireChargeWithinAmount, saveBill } from '../../records/money/billEntry'
import { type Debt, rightsToSettleDebt, debtSides } from '../../records/money/debts'
import {
  pettyCashAmount,
  refuseInsufficientPettyCash,
  getSettlementSide,
} from '../../records/money/billSettlement'
import { counterparty } from '../../records/masterData/counterparties'
import { awardPoints } from '../../records/members/balanceAndPoints'

/** Finds the debt that a new bill is made from, if both have the same counterparty. */
function findRelatedDebt({ idField, kind }: BillSide, fields: RequestFields, book: Book): Debt | undefined {
  if (Number(fields[idField]) > 0 || Number(fields.relation_type) !== billRelationTypes.debt) return
  const debt = book.find(debtSides[getSettlementSide(kind).ledger].kind, fields.relation_id)
  return debt?.payee_id === Number(fields.payee_id) ? debt : undefined
}

/**
 * Returns the rights of which a user needs one to save a bill. Users who may settle an order may also collect the rest of
 * its payment.
 */
const saveRights =
  (side: BillSide) =>
  (fields: RequestFields, { book }: Context): Right[] => {
    const debt = findRelatedDebt(side, fields, book)
    return [
      addOrEditRight(side.module, side.idField)(fields),
      ...(debt ? rightsToSettleDebt(debt, book) : []),
    ]
  }

function save(context: Context, side: BillSide, fields: RequestFields) {
  const values = { ...fields, id: fields[side.idField], date: fields[side.dateField] }
  requireNoDuplicate(context, side, values)
  // Without the right to enter bills, the user may only settle a debt. Such a payment can't use an employee's petty cash.
  const onlyDebt = context.hasRight(`${side.module}.add`)
    ? undefined
    : findRelatedDebt(side, fields, context.book)
  const bill = saveBill(context, side, { ...values, ...(onlyDebt && { employee_id: 0 }) })
  if (onlyDebt) requireDebtPaymentOnly(context, side, bill, onlyDebt)
  // If another user has used up the petty cash that the form has shown, the bill is refused. Otherwise an account would pay
  // without the user's knowledge.
  const pettyCashPaid = pettyCashAmount(bill)
  if (money.parse(fields.petty_cash_amount ?? '', '备用金抵扣') > pettyCashPaid)
    refuseInsufficientPettyCash(pettyCashPaid)
  // The small edit forms have no field for the counterparty. They can still change bills that were saved before it was
  // required.
  const hasPayeeField = !Number(values.id) || fields.payee_id !== undefined
  const isPayeeRequired =
    hasPayeeField && context.company.find(accountBook, context.book.id)?.is_payee_required === 1
  if (isPayeeRequired && !bill.payee_id) refuse('来往单位不能为空')
  return bill
}

/**
 * Checks the bill of a user who may settle a debt but not enter other bills. It can't exceed the open amount of the debt,
 * even if the company allows payments to do so. To write off the rest, the user needs the right to enter debts.
 */
function requireDebtPaymentOnly(
  context: Context,
  side: BillSide,
  bill: Bill,
  { amount_balance: openAmount }: Debt,
): void {
  const { ledger, debt: debtTitle } = getSettlementSide(side.kind)
  const { money, bad_amount } = bill
  if (bad_amount && !context.hasRight(`${debtSides[ledger].module}.add`))
    refuse(`暂无处理${debtTitle}坏账权限`)
  if (Math.abs(round(money + bad_amount)) > Math.abs(openAmount))
    refuse(`金额不能大于${debtTitle}余额${formatAmount(openAmount)}`)
  requireChargeWithinAmount(context, side, bill)
}

/**
 * Returns whether the request is a cash payment of a member at the counter. Only its form creates bills of members without a
 * check for similar bills.
 */
const isMemberCashPayment = (
  { incomeId, is_duplicate_bill_judgment, relation_type, payee_id }: RequestFields,
  { book }: Context,
) =>
  !(Number(incomeId) > 0) &&
  is_duplicate_bill_judgment === undefined &&
  !Number(relation_type) &&
  book.find(counterparty, payee_id)?.is_member === 1

/** Saves an income bill. If a member has paid it, the member's points and balance are updated as well. */
function saveIncome(fields: RequestFields, context: Context) {
  const { book } = context
  const isCashPayment = isMemberCashPayment(fields, context)
  // The form sends `relation_type` only together with a related record.
  const requestedType = Number(fields.relation_id) > 0 ? fields.relation_type : '0'
  const relation_type = isCashPayment ? `${billRelationTypes.memberPayment}` : requestedType
  const bill = save(context, billSides.income, { ...fields, relation_type })
  if (isCashPayment) awardPoints(book, bill, 'cash', bill.money)
  return { id: bill.id }
}

export const FinanceService = {
  SaveIncome: actionWithRight(
    (fields, context) => [
      ...saveRights(billSides.income)(fields, context),
      ...(isMemberCashPayment(fields, context) ? (['billing_cashier.add'] as const) : []),
    ],
    saveIncome,
  ),
  SaveExpenditure: actionWithRight(saveRights(billSides.expenditure), (fields, context) => ({
    id: save(context, billSides.expenditure, fields).id,
  })),
  ...approvalActions(billSides.income.kind, 'incomeId', {
    audit: 'AuditIncome',
    applyRevoke: 'ApplyRevokeIncome',
    auditRevoke: 'AuditRevokeIncome',
    reopen: 'IncomeChangeStatus',
    remove: 'DeleteIncome',
  }),
  ...approvalActions(billSides.expenditure.kind, 'expenditureId', {
    audit: 'AuditExpenditure',
    applyRevoke: 'ApplyRevokeExpenditure',
    auditRevoke: 'AuditRevokeExpenditure',
    reopen: 'ExpenditureChangeStatus',
    remove: 'DeleteExpenditure',
  }),
} satisfies Actions

/**
 * The fields by which a company can compare bills to find duplicates, in the order of their codes. The amount is always
 * compared.
 */
const comparedFields = [
  'money',
  'date',
  'payee_id',
  'paytype_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'category_id',
] as const

/**
 * Refuses a new bill that is similar to others. The reply lists these bills, and the app asks the user whether to save
 * anyway.
 */
function requireNoDuplicate(context: Context, { kind, module }: BillSide, fields: RequestFields): void {
  const { settings, book } = context
  // If the user saves the bill anyway, the app sends it again with 0.
  const asksForCheck = fields.is_duplicate_bill_judgment === '1'
  const isNewBill = !(Number(fields.id) > 0)
  if (!asksForCheck || !isNewBill || !settings.is_duplicate_bill_judgment) return

  // Code 0 is the amount, which is always compared.
  const selectedCodes = ['0', ...settings.duplicate_bill_judgment.split(',')]
  const selectedFields = comparedFields.filter((_, code) => selectedCodes.includes(`${code}`))
  const where = Object.fromEntries(selectedFields.map((name) => [name, fields[name] || 0]))
  const { rows: similarBills, count } = book.list(kind, { where, page: {} })
  if (count)
    refuse('已有相似的账单', {
      DuplicateRecordCount: count,
      DuplicateBillList: similarBills
        // Users who may see the list of bills can find them there as well.
        .filter((bill) => context.hasRight(`${module}.show`) || canOpen(context, kind, bill))
        .map(({ id, date, money, paytype_name, sponsor_name, detail }) => ({
          id,
          date,
          amount: formatAmount(money),
          paytype_name,
          sponsor_name,
          detail,
        })),
    })
}
