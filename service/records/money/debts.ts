import { debtSideCodes, debtRelationTypes } from '../../../src/shared/debts'
import { approvalCodes } from '../../../src/shared/approvals'
import {
  type Book,
  type BalanceRule,
  type Right,
  type StoredRecord,
  customFieldValues,
  attachments,
  int,
  date,
  notOverSettled,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  findLinked,
  money,
  rightsToSettle,
  round,
  text,
} from '../../core'
import { accountingDimensions } from '../masterData/accountingDimensions'
import { contractFields, contractPaymentEffects } from './contractPayments'
import { deriveInvoicedAmount, invoiceFields, invoiceEffects } from './invoicing'
import { canOverpay } from './openDebts'
import { taskCostEffects, taskBillCountEffects } from './taskBills'

// Receivables and payables. Each debt is an item of its side's ledger, under its own id. Records that settle it post to the
// same item.

/** Flows in the ledgers of debts: the debt itself, paid or offset, and written off. */
export const debtFlows = { owed: 0, paid: 1, writtenOff: 2 }

/** Reference to a debt that a record settles. It doesn't prevent the deletion of the debt, because the ledger does. */
export const debtReference = idOf(['receivable', 'payable'], { isWeak: true })

const debtFields = (side: 'receivable' | 'payable') => ({
  /** Below 0 for a credit, which is offset against other debts. */
  amount: money,
  /** Open amount. 0 until the debt is approved. */
  amount_balance: fromLedger(side, 'amount'),
  /** Amount that was written off, 0 or below. */
  written_off: fromLedger(side, 'amount', { flow: debtFlows.writtenOff }),
  /** Amount that credit offsets have settled. For a credit, the amount that was used up, below 0. */
  set_off: fromLedger('setOff', 'amount'),
  date,
  /** Due date. */
  account_period: date,
  category_id: idOf(`category.${side}type`),
  category_name: text,
  remark: text,
  ...accountingDimensions,
  ...invoiceFields,
  /** The document that the debt was made from, and its kind: 4 on a payable is an outsourcing task. */
  relation_id: idOf('outTask', { isWeak: true }),
  relation_type: int,
  ...contractFields,
  attach_list: attachments,
  answers: customFieldValues,
})
export type Debt = StoredRecord<ReturnType<typeof debtFields>>

/** Returns how much of debts was paid with money, in yuan. Write-offs and credit offsets don't count. */
export const paidAmount = ({
  amount,
  amount_balance,
  written_off,
  set_off,
}: Pick<Debt, 'amount' | 'amount_balance' | 'written_off' | 'set_off'>) =>
  round(amount - amount_balance + written_off - set_off)

/**
 * Returns the rights to settle the order or contract to which a debt belongs. A user with any of these rights may also see
 * and settle the debt. Returns an empty array for a debt without an order or contract.
 */
export const rightsToSettleDebt = (debt: Debt, book: Book): Right[] =>
  ['owner_id', 'contract_id'].flatMap((by) =>
    findLinked(book.withHiddenRecords, debt, by).flatMap(({ kind, record }) =>
      rightsToSettle(book.moduleOf(kind, record)),
    ),
  )

/** Debts are invoiced like the bills of their side. */
const invoiceSides = { receivable: 'income', payable: 'expenditure' } as const

const defineDebt = (side: 'receivable' | 'payable', title: string, approvalCode: number) =>
  defineKind(side, debtFields(side), {
    title,
    dataset: side,
    due: 'account_period',
    // Only the open amount is copied, as a debt without links to other records. A settled debt isn't copied.
    copyOverrides: ({ amount_balance: amount }) =>
      amount
        ? {
            amount,
            relation_id: 0,
            relation_type: debtRelationTypes.none,
            contract_id: 0,
            invoiced_amount: 0,
          }
        : undefined,
    module: `${side}_list`,
    alternativeViewRights: rightsToSettleDebt,
    required: {
      amount: '输入金额不能为0',
      payee_id: '请选择来往单位',
      date: '账单日期不能为空',
    },
    searchFields: ['remark', 'payee_name', 'payee_project_name', 'category_name'],
    approvalCode,
    hasCorrections: true,
    deriveFields: deriveInvoicedAmount(invoiceSides[side]),
    immediateEffects: (debt) => [
      ...taskBillCountEffects(side)(debt),
      ...contractPaymentEffects(debt, debt.amount),
    ],
    effects: (debt) => {
      const { id: item, payee_id: party, amount } = debt
      const amountToInvoice = debt.contract_id ? 0 : amount // a contract is invoiced itself
      return [
        { ledger: side, item, party, amount },
        ...taskCostEffects(side, debt, amount),
        ...invoiceEffects(invoiceSides[side], debt, amountToInvoice),
      ]
    },
  })

export const receivable = defineDebt('receivable', '应收款', approvalCodes.receivable)
export const payable = defineDebt('payable', '应付款', approvalCodes.payable)

/**
 * Creates the rule that no more of a debt is settled than is open. Payments may exceed it if the company allows that, or did
 * when the debt was first settled.
 */
function createBalanceRule(side: 'receivable' | 'payable', title: string): BalanceRule {
  const notOverSettledRule = notOverSettled(title)
  return (change) => {
    const refusal = notOverSettledRule(change)
    if (!refusal) return
    const { now, before, book, item: debtId } = change
    // The change is no payment if the debt itself was changed to less than was settled, or if the debt is a credit.
    const isPayment = now.originalAmount === before.originalAmount && now.originalAmount > 0
    const canBeOverpaid =
      isPayment &&
      (canOverpay(book, now.originalAmount) || wasOpenAmountAtMost(now.amount, book, side, debtId))
    return canBeOverpaid ? undefined : refusal
  }
}
/**
 * Returns whether the open amount of a debt was ever `amount` yuan or less, before its latest change. `ledger` is
 * 'receivable' or 'payable'.
 */
const wasOpenAmountAtMost = (amount: number, book: Book, ledger: string, debtId: number) =>
  book.query(
    `select 1 from movements where book = @book and ledger = @ledger and item = @item and yuan(balance) <= @left
       and id < (select max(id) from movements where book = @book and ledger = @ledger and item = @item)`,
    { ledger, item: debtId, left: amount },
  ).length > 0
/** Returns whether the open amount of a debt was ever below 0, before its latest change. */
export const wasEverOverpaid = (book: Book, ledger: string, debtId: number) =>
  wasOpenAmountAtMost(-0.01, book, ledger, debtId)
defineLedger('receivable', createBalanceRule('receivable', '应收款'))
defineLedger('payable', createBalanceRule('payable', '应付款'))

/** The differences between receivables and payables. */
export const debtSides = {
  receivable: {
    kind: receivable,
    ledger: 'receivable',
    module: 'receivable_list',
    idField: 'receivableId',
    /** Reply field with the total that was collected or paid, above lists of debts. */
    settledAmountField: 'receivalbed_amount',
    bad_type: debtSideCodes.receivable,
    billKind: 'income',
  },
  payable: {
    kind: payable,
    ledger: 'payable',
    module: 'payable_list',
    idField: 'payableId',
    settledAmountField: 'pabled_amount',
    bad_type: debtSideCodes.payable,
    billKind: 'expenditure',
  },
} as const
export type DebtSide = (typeof debtSides)[keyof typeof debtSides]
