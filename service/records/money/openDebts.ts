import { allocateInOrder } from '../../../src/shared/allocateInOrder'
import { dateSortFields, sortDirections } from '../../../src/shared/settings'
import { type Book, idOf, refuse, round, formatAmount } from '../../core'

// Open debts between the company and a counterparty, and checks of the amounts to be settled.

export interface OpenDebt {
  id: number
  /** Open amount in yuan. Below 0 for a credit. */
  open: number
}
/** Fields of a payment or credit that show for which debts it is. */
export interface SettlementOrigin {
  /** Id of the debt that comes first, or of the contract whose debts do. */
  first_id?: number
  payee_project_id: number
  date: string
}
/** The amount of a debt that is paid or offset (`money`), and the amount that is written off (`bad_amount`). */
export interface SettledDebt {
  id: number
  money: number
  bad_amount?: number
}

/**
 * Returns the open debts of a counterparty, in the order in which the company settles them: by default the oldest first.
 * Credits (debts below 0) are included.
 * - `ledger`: 'receivable' or 'payable'.
 * - `ignoredRecordId`: the bill or offset that is being changed. What it has settled counts as open.
 * - `origin`: the payment or credit that settles the debts. Those that it belongs to come first, then those of its sub-unit.
 *   Debts that are newer than itself come last.
 */
export function findOpenDebts(
  book: Book,
  ledger: string,
  counterpartyId: number,
  ignoredRecordId = 0,
  { first_id = 0, payee_project_id, date }: SettlementOrigin = { payee_project_id: 0, date: '9999' },
): OpenDebt[] {
  const { settings } = book
  const direction =
    settings.receivable_payable_cancellation_sort_type === sortDirections.descending ? 'desc' : 'asc'
  // Companies that have never chosen the order have a 0.
  const byDate = settings.receivable_payable_cancellation_sort_field !== dateSortFields.entryTime
  return book.query<OpenDebt>(
    `select item as id, yuan(open) as open from
       (select item, sum(amount) as open from effects
        where book = @book and ledger = @ledger and party = @party and record <> @without group by item)
     left join records on records.id = item where open <> 0
     order by @first_id > 0 and (item = @first_id or contract_id is @first_id) desc,
       @payee_project_id > 0 and payee_project_id is @payee_project_id desc,
       date > @date, ${byDate ? 'date' : 'add_time'} ${direction}, item ${direction}`,
    { ledger, party: counterpartyId, without: ignoredRecordId, first_id, payee_project_id, date },
  )
}

/**
 * Divides `sum` yuan among debts. Each debt is settled in full, in the given order, until nothing is left. Debts that get
 * nothing, such as credits, are left out.
 */
export function allocateToDebts(debts: OpenDebt[], sum: number): SettledDebt[] {
  const amounts = allocateInOrder(
    debts.map(({ open }) => open),
    sum,
  )
  return debts.flatMap(({ id }, index) => (amounts[index] ? [{ id, money: amounts[index] }] : []))
}

/**
 * Returns whether a payment may exceed the open amount of a debt: if the company allows it, or if the same payment has already
 * done so before (`wasOverpaid`). The debt's balance is then below 0.
 */
export const canOverpay = ({ settings }: Book, open: number, wasOverpaid = false) =>
  open > 0 && (wasOverpaid || settings.receivable_payable_balance_minus === 1)

/**
 * Refuses to settle more of a debt than its open amount.
 * - `debtTitle`: the word for the debts in the message, such as 应收款.
 * - `openDebts`: the open debts of the counterparty, from `findOpenDebts`.
 * - `settled`: the amounts to check.
 * - `isPayment`: true for a payment. The company's settings can allow payments above the open amount.
 * - `wasOverpaid`: true for a payment that was already above the open amount before the user changed it. This stays allowed.
 */
export function requireWithinOpenAmounts(
  book: Book,
  debtTitle: string,
  openDebts: OpenDebt[],
  settled: SettledDebt[],
  { isPayment = false, wasOverpaid = false } = {},
): void {
  const openAmountsById = new Map(openDebts.map(({ id, open }) => [id, open]))
  for (const { id, money, bad_amount = 0 } of settled) {
    const openAmount = Math.max(openAmountsById.get(id) ?? 0, 0)
    const settledAmount = round(money + bad_amount)
    const canExceed = isPayment && !bad_amount && canOverpay(book, openAmount, wasOverpaid)
    if (settledAmount > openAmount && !canExceed)
      refuse(
        `${describeDebt(book, id)}${debtTitle}余额为${formatAmount(openAmount)},不能核销${formatAmount(settledAmount)}`,
      )
  }
}

/** Returns the date and category of a debt, for messages. */
function describeDebt(book: Book, id: number): string {
  const [debt] = book.query<{ date: string; category: string }>(
    `select coalesce(date, '') as date, coalesce(fields ->> '$.category_name', '') as category
     from records where id = @id and book = @book`,
    { id },
  )
  return debt?.date ? `${debt.date} ${debt.category} ` : ''
}

const { parse: parseId } = idOf([])

/**
 * Parses the debts to settle from two request fields with ids and amounts, separated by commas. For example, '7,8' and
 * '50,20' mean 50 yuan of debt 7 and 20 yuan of debt 8. Debts without an amount are left out. Refuses invalid ids and
 * amounts.
 */
export function parseSettledDebts(ids = '', amounts = ''): SettledDebt[] {
  const amountsById = new Map<number, number>()
  const amountTexts = amounts.split(',')
  for (const [index, text] of ids.split(',').entries()) {
    const id = parseId(text, 'id')
    const money = Number(amountTexts[index] || 0)
    if (!Number.isFinite(money)) refuse('核销金额不是有效的数字')
    if (money < 0) refuse('填写金额不能小于0')
    if (money) amountsById.set(id, round((amountsById.get(id) ?? 0) + money))
  }
  return [...amountsById].map(([id, money]) => ({ id, money }))
}

export const sumSettledDebts = (debts: SettledDebt[]) =>
  round(debts.reduce((sum, { money }) => sum + money, 0))
