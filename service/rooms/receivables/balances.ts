import { type Actions, needs } from '../../actions'
import { type Book, type Request, slice, yuans } from '../../books'
import { debtSums } from './debts'
import { type DebtSide, debtFlows, debtSides } from '../../records/money/debts'

// What stands open between the company and its counterparties: all of them side by side, or one in detail.

interface Party {
  payee_id: number
  payee_name: string
  balance: number
  count: number
  all_owed: number
  all_balance: number
  all_bad: number
}

const orders: Record<number, string> = { 2: 'balance,', 3: 'balance desc,' }

/** Whoever owes or is owed, or once did: whom the last debt was entered for comes first. */
function parties({ kind, ledger }: DebtSide, fields: Request, book: Book) {
  const { size, offset } = slice(fields)
  const find = (zero: 0 | 1) =>
    book.ask<Party>(
      `select *, count(*) over () as count from (
       select debtor as payee_id, party.fields ->> 'customer_name' as payee_name, last, coalesce(balance, 0) as balance,
         total(owed) over () as all_owed, total(balance) over () as all_balance, total(bad) over () as all_bad
       from (select payee_id as debtor, max(id) as last from records
             where book = @book and kind = @kind and deleted = 0 and payee_id > 0 group by payee_id)
       join records party on party.id = debtor and instr(party.words, @keyword) > 0
       left join (select party as of, yuan(total(amount)) as balance,
                    yuan(total(amount) filter (where record = item)) as owed,
                    yuan(total(-amount) filter (where flow = ${debtFlows.writtenOff})) as bad
                  from effects where book = @book and ledger = @ledger group by party) on of = debtor)
     where balance <> 0 or not @zero
     order by ${orders[Number(fields.sort_order)] ?? ''} last desc limit @size offset @offset`,
      {
        kind: kind.name,
        ledger,
        keyword: (fields.keyword ?? '').trim().toLowerCase(),
        zero,
        size,
        offset,
      },
    )
  const rows = find(fields.un_show_zero === '1' ? 1 : 0)
  // The sums count what is hidden, too, even if that is every row.
  const [{ all_owed, all_balance, all_bad } = { all_owed: 0, all_balance: 0, all_bad: 0 }] = rows.length
    ? rows
    : find(0)
  return {
    rows: rows.map(({ payee_id, payee_name, balance }) => ({
      payee_id,
      payee_name,
      ...yuans({ final_balance: balance }),
    })),
    count: rows[0]?.count ?? 0,
    sums: yuans({ owed: all_owed, settled: all_owed - all_balance - all_bad, balance: all_balance }),
  }
}

/** One counterparty's debts, each with what has become of it. */
function statement(side: DebtSide, fields: Request, book: Book) {
  const where = { payee_id: Number(fields.payee_id) || 0, audit_status: 3 }
  const { rows, count } = book.list(side.kind, { where, order: '-date', page: fields })
  return {
    count,
    sums: yuans(debtSums(side, book, { where })),
    lines: rows.map(({ id, date, category_name, amount, amount_balance, written_off }) => ({
      id,
      date,
      category_name,
      ...yuans({ amount, settled: amount - amount_balance + written_off, bad: -written_off }),
    })),
  }
}

export const FinanceService = {
  GetReceivableCustomerList: needs('receivable_list.show', (fields, { book }) => {
    const { rows, count, sums } = parties(debtSides.receivable, fields, book)
    return {
      CustomerList: rows,
      RecordCount: count,
      total_receivable_amount: sums.owed,
      total_received_amount: sums.settled,
      total_final_balance: sums.balance,
    }
  }),
  GetPayableCustomerList: needs('payable_list.show', (fields, { book }) => {
    const { rows, count, sums } = parties(debtSides.payable, fields, book)
    return {
      CustomerList: rows,
      RecordCount: count,
      total_payable_amount: sums.owed,
      total_paid_amount: sums.settled,
      total_final_balance: sums.balance,
    }
  }),
  GetReceivableDetail: needs('receivable_list.show', (fields, { book }) => {
    const { lines, count, sums } = statement(debtSides.receivable, fields, book)
    return {
      ReceivableDetail: lines.map(({ amount, settled, bad, ...line }) => ({
        ...line,
        receivable_amount: amount,
        received_amount: settled,
        bad_amount: bad,
      })),
      RecordCount: count,
      total_receivable_amount: sums.amount,
      total_received_amount: sums.settled,
      total_bad_amount: sums.bad,
      total_final_balance: sums.balance,
    }
  }),
  GetPayableDetail: needs('payable_list.show', (fields, { book }) => {
    const { lines, count, sums } = statement(debtSides.payable, fields, book)
    return {
      PayableDetail: lines.map(({ amount, settled, bad, ...line }) => ({
        ...line,
        payable_amount: amount,
        paid_amount: settled,
        bad_amount: bad,
      })),
      RecordCount: count,
      total_payable_amount: sums.amount,
      total_paid_amount: sums.settled,
      total_bad_amount: sums.bad,
      total_final_balance: sums.balance,
    }
  }),
} satisfies Actions
