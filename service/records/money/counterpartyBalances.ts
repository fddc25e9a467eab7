import { advanceOperations } from '../../../src/shared/advanceOperations'
import type { ModuleKey } from '../../../src/shared/rights'
import type { Context } from '../../actions'
import { type Book, type Effect, balance, balances, kinds, round } from '../../core'
import { advanceTypes } from './advances'

// Balances between the company and a counterparty. In these ledgers, `party` is the counterparty. `item` is the debt, the
// bill to be invoiced, or the type of the advance.
interface BalanceLedger {
  ledger: string
  item?: number
}
const receivable: BalanceLedger = { ledger: 'receivable' }
const payable: BalanceLedger = { ledger: 'payable' }
const received = (item: number): BalanceLedger => ({ ledger: 'prereceivable', item })
const paid = (item: number): BalanceLedger => ({ ledger: 'prepayable', item })

/**
 * The ledgers behind each type of balance that pickers ask for. Of two ledgers, the smaller balance counts: so much can be
 * offset.
 */
const ledgersByBalanceType: Record<string, BalanceLedger[]> = {
  receive_debt: [receivable],
  pay_debt: [payable],

  pre_receive: [received(advanceTypes.goods)],
  refund_pre_receive: [received(advanceTypes.goods)],
  refund_pre_receive_consume: [received(advanceTypes.goods)],
  borrow: [received(advanceTypes.loan)],
  pay_loan: [received(advanceTypes.loan)],
  pay_loan_consume: [received(advanceTypes.loan)],
  receive_deposit: [received(advanceTypes.deposit)],
  return_deposit: [received(advanceTypes.deposit)],
  return_deposit_consume: [received(advanceTypes.deposit)],

  pre_pay: [paid(advanceTypes.goods)],
  refund_pre_pay: [paid(advanceTypes.goods)],
  refund_pre_pay_consume: [paid(advanceTypes.goods)],
  lend: [paid(advanceTypes.loan)],
  receive_loan: [paid(advanceTypes.loan)],
  receive_loan_consume: [paid(advanceTypes.loan)],
  pay_deposit: [paid(advanceTypes.deposit)],
  retrieve_deposit: [paid(advanceTypes.deposit)],
  retrieve_deposit_consume: [paid(advanceTypes.deposit)],

  prereceivable_hg_receivable: [received(advanceTypes.goods), receivable],
  prereceivable_hg_prepayable: [received(advanceTypes.goods), paid(advanceTypes.goods)],
  prepayable_hg_payable: [paid(advanceTypes.goods), payable],
  receivable_hg_payable: [receivable, payable],

  income_invoice: [{ ledger: 'income_invoice' }],
  expenditure_invoice: [{ ledger: 'expenditure_invoice' }],
}

const findLedgers = (balanceType = '') =>
  Object.hasOwn(ledgersByBalanceType, balanceType) ? ledgersByBalanceType[balanceType]! : []

/** The modules whose rights allow users to see a ledger. */
const modulesByLedger: Record<string, ModuleKey> = {
  receivable: 'receivable_list',
  payable: 'payable_list',
  prereceivable: 'prereceivable_list',
  prepayable: 'prepayable_list',
  income_invoice: 'invoice_list',
  expenditure_invoice: 'invoice_list',
}

/**
 * Returns whether the user may see balances of this type. Users who may offset two balances against each other may also see
 * how much can be offset.
 */
export const canSeeBalance = (context: Context, balanceType = ''): boolean =>
  hasBalanceRight(context, balanceType, 'show') ||
  (balanceType.includes('_hg_') && hasBalanceRight(context, balanceType, 'add'))

const hasBalanceRight = ({ hasRight }: Context, balanceType: string, operation: 'show' | 'add') =>
  findLedgers(balanceType).every(({ ledger }) => hasRight(`${modulesByLedger[ledger]!}.${operation}`))

/**
 * Returns a balance of a counterparty, in yuan. Returns 0 if `balanceType` is unknown. Examples of types:
 * - 'receive_debt': open receivables.
 * - 'pre_pay': the balance of advances paid for goods.
 * - 'receivable_hg_payable': how much can be offset, so the smaller of open receivables and open payables.
 */
export function counterpartyBalance(
  book: Book,
  balanceType: string | undefined,
  counterpartyId: number,
): number {
  const ledgers = findLedgers(balanceType)
  return ledgers.length
    ? Math.min(
        ...ledgers.map(({ ledger, ...of }) => balance(book, ledger, { ...of, party: counterpartyId }).amount),
      )
    : 0
}

/**
 * Returns a filter that accepts only counterparties with a balance above 0. `balanceType` is the code of the balance, such
 * as 'receive_debt' (open receivables).
 *
 * Returns undefined in these cases, so that a picker offers all counterparties:
 * - The code is missing or unknown.
 * - The code stands for an operation that increases the balance. For example, an advance ('pre_pay') can be paid to any
 *   counterparty.
 * - The user has neither the right to see such balances nor the right to add records to them.
 */
export function createBalanceFilter(
  context: Context,
  balanceType = '',
): ((counterpartyId: number) => boolean) | undefined {
  const { book } = context
  if (!canSeeBalance(context, balanceType) && !hasBalanceRight(context, balanceType, 'add')) return
  const addsToBalance = Object.entries(advanceOperations).some(
    ([code, { group }]) => code === balanceType && group === 'add',
  )
  const ledgers = findLedgers(balanceType)
  if (addsToBalance || !ledgers.length) return
  const balancesByParty = ledgers.map(({ ledger, ...of }) => balances(book, ledger, 'party', of))
  return (counterpartyId) => balancesByParty.every((sums) => (sums.get(counterpartyId)?.amount ?? 0) > 0)
}

/**
 * Returns how much will be deducted from balances of counterparties when pending records are approved. The map contains yuan
 * by counterparty id, and only counterparties with such deductions.
 * - `balanceType`: code of the balance, such as 'receive_debt' (open receivables). For an unknown code, the map is empty.
 */
export function pendingDeductions(
  book: Book,
  balanceType: string | undefined,
  counterpartyIds: number[],
): Map<number, number> {
  const ledgers = findLedgers(balanceType)
  const { unrestricted } = book
  // Only debts and bills that the user can see are in the balance.
  const isVisible = (id: number) =>
    !book.isRestricted || book.query('select 1 from records where id = @id', { id }).length > 0
  const sums = new Map<number, number[]>()
  const addDeductions = ({ ledger, item, party = 0, amount = 0, charge = 0 }: Effect) =>
    ledgers.forEach((balanceLedger, index) => {
      const deduction = charge - amount
      if (deduction <= 0 || balanceLedger.ledger !== ledger || (balanceLedger.item ?? item) !== item) return
      if (balanceLedger.item === undefined && !isVisible(item ?? 0)) return
      const sum = sums.get(party) ?? ledgers.map(() => 0)
      sum[index]! += deduction
      sums.set(party, sum)
    })
  if (!ledgers.length) return new Map()
  const pendingRecords = unrestricted.query<{ id: number; kind: string }>(
    `select id, kind from records where book = @book and audit_status = 1 and deleted = 0
     and payee_id in (select value from json_each(@parties))`,
    { parties: JSON.stringify(counterpartyIds) },
  )
  for (const { id, kind } of pendingRecords) {
    const definition = kinds.get(kind)!
    definition.effects(unrestricted.get(definition, id)).forEach(addDeductions)
  }
  return new Map([...sums].map(([party, sum]) => [party, round(Math.max(...sum))]))
}
