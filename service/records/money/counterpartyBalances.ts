import { advanceOperations } from '../../../src/shared/advanceOperations'
import type { ModuleKey } from '../../../src/shared/rights'
import { auditStatuses } from '../../../src/shared/approvals'
import type { Context } from '../../actions'
import { type Book, type Effect, balance, balancesBy, kinds, round } from '../../core'
import { advanceTypes } from './advances'

// Balances between the company and a counterparty. In these ledgers, `party` is the counterparty. `item` is the debt, the
// bill to be invoiced, or the type of the advance.
interface BalanceLedger {
  ledger: string
  item?: number
}
const receivable: BalanceLedger = { ledger: 'receivable' }
const payable: BalanceLedger = { ledger: 'payable' }
const advancesReceived = (item: number): BalanceLedger => ({ ledger: 'prereceivable', item })
const advancesPaid = (item: number): BalanceLedger => ({ ledger: 'prepayable', item })

/**
 * The ledgers behind each type of balance that pickers ask for. Of two ledgers, the smaller balance counts: so much can be
 * offset.
 */
const ledgersByBalanceType: Record<string, BalanceLedger[]> = {
  receive_debt: [receivable],
  pay_debt: [payable],

  pre_receive: [advancesReceived(advanceTypes.goods)],
  refund_pre_receive: [advancesReceived(advanceTypes.goods)],
  refund_pre_receive_consume: [advancesReceived(advanceTypes.goods)],
  borrow: [advancesReceived(advanceTypes.loan)],
  pay_loan: [advancesReceived(advanceTypes.loan)],
  pay_loan_consume: [advancesReceived(advanceTypes.loan)],
  receive_deposit: [advancesReceived(advanceTypes.deposit)],
  return_deposit: [advancesReceived(advanceTypes.deposit)],
  return_deposit_consume: [advancesReceived(advanceTypes.deposit)],

  pre_pay: [advancesPaid(advanceTypes.goods)],
  refund_pre_pay: [advancesPaid(advanceTypes.goods)],
  refund_pre_pay_consume: [advancesPaid(advanceTypes.goods)],
  lend: [advancesPaid(advanceTypes.loan)],
  receive_loan: [advancesPaid(advanceTypes.loan)],
  receive_loan_consume: [advancesPaid(advanceTypes.loan)],
  pay_deposit: [advancesPaid(advanceTypes.deposit)],
  retrieve_deposit: [advancesPaid(advanceTypes.deposit)],
  retrieve_deposit_consume: [advancesPaid(advanceTypes.deposit)],

  prereceivable_hg_receivable: [advancesReceived(advanceTypes.goods), receivable],
  prereceivable_hg_prepayable: [advancesReceived(advanceTypes.goods), advancesPaid(advanceTypes.goods)],
  prepayable_hg_payable: [advancesPaid(advanceTypes.goods), payable],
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
  const balancesOfLedgers = ledgers.map(({ ledger, ...filter }) => balancesBy(book, ledger, 'party', filter))
  return (counterpartyId) =>
    balancesOfLedgers.every((balancesByParty) => (balancesByParty.get(counterpartyId)?.amount ?? 0) > 0)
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
  if (!ledgers.length) return new Map()
  const { withHiddenRecords } = book
  const isVisible = (id: number) =>
    !book.isRestricted || book.query('select 1 from records where id = @id', { id }).length > 0
  /** For each counterparty, the deductions from each of the ledgers. */
  const deductionsByParty = new Map<number, number[]>()
  const addDeductions = ({ ledger, item, party = 0, amount = 0, charge = 0 }: Effect) =>
    ledgers.forEach((balanceLedger, index) => {
      const deduction = charge - amount
      const isInLedger = balanceLedger.ledger === ledger && (balanceLedger.item ?? item) === item
      if (deduction <= 0 || !isInLedger) return
      // Without a type of advance, the item is a debt or a bill. Only those that the user can see are in the balance.
      if (balanceLedger.item === undefined && !isVisible(item ?? 0)) return
      const deductions = deductionsByParty.get(party) ?? ledgers.map(() => 0)
      deductions[index]! += deduction
      deductionsByParty.set(party, deductions)
    })
  const pendingRecords = withHiddenRecords.query<{ id: number; kind: string }>(
    `select id, kind from records where book = @book and audit_status = ${auditStatuses.pending} and deleted = 0
     and payee_id in (select value from json_each(@parties))`,
    { parties: JSON.stringify(counterpartyIds) },
  )
  for (const { id, kind } of pendingRecords) {
    const definition = kinds.get(kind)!
    definition.effects(withHiddenRecords.get(definition, id)).forEach(addDeductions)
  }
  // With two ledgers, only the larger deduction counts. An offset deducts from both, and isn't counted twice.
  return new Map([...deductionsByParty].map(([party, deductions]) => [party, round(Math.max(...deductions))]))
}
