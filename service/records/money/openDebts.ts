import { allocateInOrder } from '../../../src/shared/allocateInOrder'
import { type Book, idOf, refuse, round, formatAmount } from '../../core'

// What is open between the company and a counterparty, and what may be taken from it.

export interface OpenDebt {
  id: number
  /** Below 0 for a credit. */
  open: number
}
/** How much of a debt something settles, and how much of it nobody will pay. */
export interface Settled {
  id: number
  money: number
  bad_amount?: number
}

/** A counterparty's open debts, in the order in which the company wants them settled; as if one record did nothing. */
export function openDebts(book: Book, ledger: string, party: number, without = 0): OpenDebt[] {
  const { settings } = book
  const direction = settings.receivable_payable_cancellation_sort_type === 2 ? 'desc' : 'asc'
  const byDate = settings.receivable_payable_cancellation_sort_field === 2
  const by = `${byDate ? 'date' : 'add_time'} ${direction}, item ${direction}`
  return book.query<OpenDebt>(
    `select item as id, yuan(open) as open from
       (select item, sum(amount) as open from effects
        where book = @book and ledger = @ledger and party = @party and record <> @without group by item)
     left join records on records.id = item where open <> 0 order by ${by}`,
    { ledger, party, without },
  )
}

/** The open debts that a sum settles in their order, as far as it goes. */
export function inOrder(debts: OpenDebt[], sum: number): Settled[] {
  const amounts = allocateInOrder(
    debts.map(({ open }) => open),
    sum,
  )
  return debts.flatMap(({ id }, index) => (amounts[index] ? [{ id, money: amounts[index] }] : []))
}

/**
 * Whether money may pay more of a debt than is open: where the company wants it so, or did when the money was booked and is
 * booked `again` now. What is open then stands below 0.
 */
export const paysBeyond = ({ settings }: Book, open: number, again = false) =>
  open > 0 && (again || settings.receivable_payable_balance_minus === 1)

/** Chosen amounts are taken as they are, or refused: each has to be open still. `pays`: money settles them. */
export function refuseBeyond(
  book: Book,
  title: string,
  debts: OpenDebt[],
  chosen: Settled[],
  { pays = false, again = false } = {},
): void {
  const open = new Map(debts.map(({ id, open }) => [id, open]))
  for (const { id, money, bad_amount = 0 } of chosen) {
    if (money < 0 || bad_amount < 0) refuse('填写金额不能小于0')
    const left = Math.max(open.get(id) ?? 0, 0)
    const wanted = round(money + bad_amount)
    const overpaid = pays && !bad_amount && paysBeyond(book, left, again)
    if (wanted > left && !overpaid)
      refuse(`${nameOf(book, id)}${title}余额为${formatAmount(left)},不能核销${formatAmount(wanted)}`)
  }
}

/** Which debt it is, for people. */
function nameOf(book: Book, id: number): string {
  const [debt] = book.query<{ date: string; category: string }>(
    `select coalesce(date, '') as date, coalesce(fields ->> '$.category_name', '') as category
     from records where id = @id and book = @book`,
    { id },
  )
  return debt?.date ? `${debt.date} ${debt.category} ` : ''
}

const { parse: readId } = idOf([])

/** What requests call `cancellation_ids` and `cancellation_amount`: each debt once, those without an amount left out. */
export function chosenDebts(ids = '', amounts = ''): Settled[] {
  const sums = new Map<number, number>()
  const given = amounts.split(',')
  for (const [index, text] of ids.split(',').entries()) {
    const id = readId(text, 'id')
    const money = Number(given[index] || 0)
    if (!Number.isFinite(money)) refuse('核销金额不是有效的数字')
    if (money < 0) refuse('填写金额不能小于0')
    if (money) sums.set(id, round((sums.get(id) ?? 0) + money))
  }
  return [...sums].map(([id, money]) => ({ id, money }))
}

export const sumOf = (debts: Settled[]) => round(debts.reduce((sum, { money }) => sum + money, 0))
