import { advanceOperations } from '../../../src/shared/advanceOperations'
import type { ModuleKey } from '../../../src/shared/rights'
import type { Context } from '../../actions'
import { type Book, type Effect, balance, balances, kinds, round } from '../../core'
import { advance } from './advances'

// What stands open between the company and a counterparty. Records move these ledgers with the counterparty as
// their `party`; the item is the bill that is owed or to be invoiced, and for money in advance its kind.
interface Purse {
  ledger: string
  item?: number
}
const receivable: Purse = { ledger: 'receivable' }
const payable: Purse = { ledger: 'payable' }
const received = (item: number): Purse => ({ ledger: 'prereceivable', item })
const paid = (item: number): Purse => ({ ledger: 'prepayable', item })

/** Which ledgers answer each kind of balance that a picker asks for. Of two, the smaller can be offset. */
const answers: Record<string, Purse[]> = {
  receive_debt: [receivable],
  pay_debt: [payable],

  pre_receive: [received(advance.goods)],
  refund_pre_receive: [received(advance.goods)],
  refund_pre_receive_consume: [received(advance.goods)],
  borrow: [received(advance.loan)],
  pay_loan: [received(advance.loan)],
  pay_loan_consume: [received(advance.loan)],
  receive_deposit: [received(advance.deposit)],
  return_deposit: [received(advance.deposit)],
  return_deposit_consume: [received(advance.deposit)],

  pre_pay: [paid(advance.goods)],
  refund_pre_pay: [paid(advance.goods)],
  refund_pre_pay_consume: [paid(advance.goods)],
  lend: [paid(advance.loan)],
  receive_loan: [paid(advance.loan)],
  receive_loan_consume: [paid(advance.loan)],
  pay_deposit: [paid(advance.deposit)],
  retrieve_deposit: [paid(advance.deposit)],
  retrieve_deposit_consume: [paid(advance.deposit)],

  prereceivable_hg_receivable: [received(advance.goods), receivable],
  prereceivable_hg_prepayable: [received(advance.goods), paid(advance.goods)],
  prepayable_hg_payable: [paid(advance.goods), payable],
  receivable_hg_payable: [receivable, payable],

  income_invoice: [{ ledger: 'income_invoice' }],
  expenditure_invoice: [{ ledger: 'expenditure_invoice' }],
}

const pursesOf = (kind = '') => (Object.hasOwn(answers, kind) ? answers[kind]! : [])

/** The module whose list shows what stands in a ledger. */
const modules: Record<string, ModuleKey> = {
  receivable: 'receivable_list',
  payable: 'payable_list',
  prereceivable: 'prereceivable_list',
  prepayable: 'prepayable_list',
  income_invoice: 'invoice_list',
  expenditure_invoice: 'invoice_list',
}

/**
 * Pickers tell everybody names, and balances those who may see them elsewhere. Whoever may set two of them off against
 * each other has to know how far.
 */
export const maySee = (context: Context, kind = ''): boolean =>
  allows(context, kind, 'show') || (kind.includes('_hg_') && allows(context, kind, 'add'))

const allows = ({ hasRight }: Context, kind: string, operation: 'show' | 'add') =>
  pursesOf(kind).every(({ ledger }) => hasRight(`${modules[ledger]!}.${operation}`))

/** A counterparty's balance of one kind; 0 for a kind that nobody knows. */
export function openBalance(book: Book, kind: string | undefined, party: number): number {
  const purses = pursesOf(kind)
  return purses.length
    ? Math.min(...purses.map(({ ledger, ...of }) => balance(book, ledger, { ...of, party }).amount))
    : 0
}

/** Tells whoever may take something from such a balance who has one, where that is what the kind is for. */
export function holders(context: Context, kind = ''): ((party: number) => boolean) | undefined {
  const { book } = context
  if (!maySee(context, kind) && !allows(context, kind, 'add')) return
  const adds = Object.entries(advanceOperations).some(([code, { group }]) => code === kind && group === 'add')
  const purses = pursesOf(kind)
  if (adds || !purses.length) return
  const held = purses.map(({ ledger, ...of }) => balances(book, ledger, 'party', of))
  return (party) => held.every((sums) => (sums.get(party)?.amount ?? 0) > 0)
}

/**
 * What will be taken from such a balance once the bills that await approval are passed: these counterparties still show
 * all of it.
 */
export function awaitedBalance(book: Book, kind: string | undefined, parties: number[]): Map<number, number> {
  const purses = pursesOf(kind)
  const { unrestricted: whole } = book
  // Of debts and bills only those count whose balance the user sees.
  const sees = (id: number) =>
    !book.isRestricted || book.query('select 1 from records where id = @id', { id }).length > 0
  const sums = new Map<number, number[]>()
  const count = ({ ledger, item, party = 0, amount = 0, charge = 0 }: Effect) =>
    purses.forEach((purse, index) => {
      const taken = charge - amount
      if (taken <= 0 || purse.ledger !== ledger || (purse.item ?? item) !== item) return
      if (purse.item === undefined && !sees(item ?? 0)) return
      const sum = sums.get(party) ?? purses.map(() => 0)
      sum[index]! += taken
      sums.set(party, sum)
    })
  if (!purses.length) return new Map()
  const waiting = whole.query<{ id: number; kind: string }>(
    `select id, kind from records where book = @book and audit_status = 1 and deleted = 0
     and payee_id in (select value from json_each(@parties))`,
    { parties: JSON.stringify(parties) },
  )
  for (const { id, kind } of waiting) {
    const declared = kinds.get(kind)!
    declared.effects(whole.get(declared, id)).forEach(count)
  }
  return new Map([...sums].map(([party, sum]) => [party, round(Math.max(...sum))]))
}
