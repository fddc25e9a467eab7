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
import { concerning } from '../basics/concerning'
import { forContract, settlesContract } from './forContract'
import { coveredOf, invoiced, toInvoice } from './invoicing'
import { paysBeyond } from './openDebts'
import { costsTask, madeForTask } from './taskBills'

// What a counterparty owes the company, and what the company owes. Each debt is an item of its side's ledger, under its
// own id; what settles it moves the same item.

/** How the ledgers of debts tell what was paid, or set off, from what was written off. */
export const debtFlows = { paid: 1, writtenOff: 2 }

/** What settles a debt names it; the debt's ledger tells whether it can still go. */
export const aDebt = idOf(['receivable', 'payable'], { isWeak: true })

const shapeOf = (side: 'receivable' | 'payable') => ({
  /** Below 0 for a credit note: it is set off against other debts. */
  amount: money,
  /** What is still open of it; 0 until it is approved. */
  amount_balance: fromLedger(side, 'amount'),
  /** What nobody will pay any more, below 0. */
  written_off: fromLedger(side, 'amount', debtFlows.writtenOff),
  /** What credits have settled of it, or what of a credit was used up so: below 0. */
  set_off: fromLedger('setOff', 'amount'),
  date,
  /** The day on which it falls due. */
  account_period: date,
  category_id: idOf(`category.${side}type`),
  category_name: text,
  remark: text,
  ...concerning,
  ...invoiced,
  /** The document that it was made from, and its kind: 4 on a payable is an outsourcing task. */
  relation_id: idOf('outTask', { isWeak: true }),
  relation_type: int,
  ...forContract,
  attach_list: attachments,
  answers: customFieldValues,
})
export type Debt = StoredRecord<ReturnType<typeof shapeOf>>

/** What money has paid of debts: neither a write-off nor a credit is money. */
export const paidOf = ({
  amount,
  amount_balance,
  written_off,
  set_off,
}: Pick<Debt, 'amount' | 'amount_balance' | 'written_off' | 'set_off'>) =>
  round(amount - amount_balance + written_off - set_off)

/** Whoever settles deals also collects what one has left open: the rights to a debt that belongs to an order or a contract. */
export const collecting = (debt: Debt, book: Book): Right[] =>
  ['owner_id', 'contract_id'].flatMap((by) =>
    findLinked(book.unrestricted, debt, by).flatMap(({ kind, record }) =>
      rightsToSettle(book.moduleOf(kind, record)),
    ),
  )

/** Debts are invoiced as bills of their side are. */
const billsLike = { receivable: 'income', payable: 'expenditure' } as const

const declare = (side: 'receivable' | 'payable', title: string, approval: number) =>
  defineKind(side, shapeOf(side), {
    title,
    dataset: side,
    due: 'account_period',
    // What is still open of it, as a debt by itself.
    copyOverrides: ({ amount_balance: amount }) =>
      amount ? { amount, relation_id: 0, relation_type: 0, contract_id: 0, invoiced_amount: 0 } : undefined,
    module: `${side}_list`,
    alternativeViewRights: collecting,
    required: {
      amount: '输入金额不能为0',
      payee_id: '请选择来往单位',
      date: '账单日期不能为空',
    },
    searchFields: ['remark', 'payee_name', 'category_name'],
    approvalCode: approval,
    deriveFields: coveredOf(billsLike[side]),
    immediateEffects: (debt) => [...madeForTask(side)(debt), ...settlesContract(debt, debt.amount)],
    effects: (debt) => {
      const { id: item, payee_id: party, amount } = debt
      return [
        { ledger: side, item, party, amount },
        ...costsTask(side, debt, amount),
        ...toInvoice(billsLike[side], debt, debt.contract_id ? 0 : amount),
      ]
    },
  })

export const receivable = declare('receivable', '应收款', 16)
export const payable = declare('payable', '应付款', 17)

/** Nobody settles more of a debt than there is, unless the company lets money do so, or did when it was first settled. */
function held(side: 'receivable' | 'payable', title: string): BalanceRule {
  const told = notOverSettled(title)
  return (of) => {
    const { now, before, book, item } = of
    const beyond = told(of)
    const ofMoney = beyond && now.own === before.own && now.own > 0
    return ofMoney && (paysBeyond(book, now.own) || hasStoodAt(now.amount, book, side, item))
      ? undefined
      : beyond
  }
}
/** Whether as little has been left of a debt before its last movement. */
export const hasStoodAt = (left: number, book: Book, ledger: string, item: number) =>
  book.query(
    `select 1 from movements where book = @book and ledger = @ledger and item = @item and yuan(balance) <= @left
       and id < (select max(id) from movements where book = @book and ledger = @ledger and item = @item)`,
    { ledger, item, left },
  ).length > 0
defineLedger('receivable', held('receivable', '应收款'))
defineLedger('payable', held('payable', '应付款'))

/** What the two sides call the same things. */
export const debtSides = {
  receivable: {
    kind: receivable,
    ledger: 'receivable',
    module: 'receivable_list',
    id: 'receivableId',
    /** The sum of what has been collected, or paid, above lists of debts. */
    settled: 'receivalbed_amount',
    bad_type: 1,
    bill: 'income',
  },
  payable: {
    kind: payable,
    ledger: 'payable',
    module: 'payable_list',
    id: 'payableId',
    settled: 'pabled_amount',
    bad_type: 2,
    bill: 'expenditure',
  },
} as const
export type DebtSide = (typeof debtSides)[keyof typeof debtSides]
