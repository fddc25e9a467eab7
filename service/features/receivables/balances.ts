import { auditStatuses } from '../../../src/shared/approvals'
import { type Actions, actionWithRight } from '../../actions'
import { type Book, type RequestFields, formatAmounts, keywordCondition, parsePage } from '../../core'
import { recordNames } from '../../core/links'
import { ledgerFieldSql } from '../../core/ledgerFields'
import { sumDebts } from './debts'
import { type DebtSide, debtSides, paidAmount } from '../../records/money/debts'

// Balances with counterparties: a list of all of them, and a statement for one.

interface CounterpartyRow {
  payee_id: number
  balance: number
  count: number
  all_owed: number
  all_balance: number
  all_bad: number
}

const orders: Record<number, string> = { 2: 'balance,', 3: 'balance desc,' }

/** Lists the counterparties that have or had debts of one side, by default those with the latest debt first. */
function listCounterparties({ kind }: DebtSide, fields: RequestFields, book: Book) {
  const { size, offset } = parsePage(fields)
  const [matches, keyword] = keywordCondition(fields.keyword, 'party.words')
  const queryRows = ({ hidesZero }: { hidesZero: boolean }) =>
    book.query<CounterpartyRow>(
      `select *, count(*) over () as count from (
       select debtor as payee_id, last, round(balance, 2) as balance,
         total(owed) over () as all_owed, total(balance) over () as all_balance, total(bad) over () as all_bad
       from (select payee_id as debtor, max(id) as last, total(amount) filter (where audit_status = ${auditStatuses.approved}) as owed,
               total(${ledgerFieldSql(kind, 'amount_balance', book)}) as balance, -total(${ledgerFieldSql(kind, 'written_off', book)}) as bad
             from records where book = @book and kind = @kind and deleted = 0 and payee_id > 0 group by payee_id)
         join records party on party.id = debtor and ${matches})
     where balance <> 0 or not @zero
     order by ${orders[Number(fields.sort_order)] ?? ''} last desc limit @size offset @offset`,
      {
        kind: kind.name,
        keyword,
        zero: hidesZero ? 1 : 0,
        size,
        offset,
      },
    )
  const rows = queryRows({ hidesZero: fields.un_show_zero === '1' })
  // The totals include hidden rows, even if all rows are hidden.
  const [{ all_owed, all_balance, all_bad } = { all_owed: 0, all_balance: 0, all_bad: 0 }] = rows.length
    ? rows
    : queryRows({ hidesZero: false })
  const names = recordNames(
    book,
    rows.map(({ payee_id }) => payee_id),
  )
  return {
    rows: rows.map(({ payee_id, balance }) => ({
      payee_id,
      payee_name: names.get(payee_id)!,
      ...formatAmounts({ final_balance: balance }),
    })),
    count: rows[0]?.count ?? 0,
    // A credit is offset within its counterparty, so it doesn't change the total of payments.
    sums: formatAmounts({ owed: all_owed, paid: all_owed - all_balance - all_bad, balance: all_balance }),
  }
}

/** Lists the debts of one counterparty, with what was paid and written off. */
function listDebtsOfCounterparty(side: DebtSide, fields: RequestFields, book: Book) {
  const where = { payee_id: Number(fields.payee_id) || 0, audit_status: auditStatuses.approved }
  const { rows, count } = book.list(side.kind, { where, order: '-date', page: fields })
  return {
    count,
    sums: formatAmounts(sumDebts(side, book, { where })),
    lines: rows.map((debt) => ({
      id: debt.id,
      date: debt.date,
      category_name: debt.category_name,
      ...formatAmounts({ amount: debt.amount, paid: paidAmount(debt), bad: -debt.written_off }),
    })),
  }
}

export const FinanceService = {
  GetReceivableCustomerList: actionWithRight('receivable_list.show', (fields, { book }) => {
    const { rows, count, sums } = listCounterparties(debtSides.receivable, fields, book)
    return {
      CustomerList: rows,
      RecordCount: count,
      total_receivable_amount: sums.owed,
      total_received_amount: sums.paid,
      total_final_balance: sums.balance,
    }
  }),
  GetPayableCustomerList: actionWithRight('payable_list.show', (fields, { book }) => {
    const { rows, count, sums } = listCounterparties(debtSides.payable, fields, book)
    return {
      CustomerList: rows,
      RecordCount: count,
      total_payable_amount: sums.owed,
      total_paid_amount: sums.paid,
      total_final_balance: sums.balance,
    }
  }),
  GetReceivableDetail: actionWithRight('receivable_list.show', (fields, { book }) => {
    const { lines, count, sums } = listDebtsOfCounterparty(debtSides.receivable, fields, book)
    return {
      ReceivableDetail: lines.map(({ amount, paid, bad, ...line }) => ({
        ...line,
        receivable_amount: amount,
        received_amount: paid,
        bad_amount: bad,
      })),
      RecordCount: count,
      total_receivable_amount: sums.amount,
      total_received_amount: sums.paid,
      total_bad_amount: sums.bad,
      total_final_balance: sums.balance,
    }
  }),
  GetPayableDetail: actionWithRight('payable_list.show', (fields, { book }) => {
    const { lines, count, sums } = listDebtsOfCounterparty(debtSides.payable, fields, book)
    return {
      PayableDetail: lines.map(({ amount, paid, bad, ...line }) => ({
        ...line,
        payable_amount: amount,
        paid_amount: paid,
        bad_amount: bad,
      })),
      RecordCount: count,
      total_payable_amount: sums.amount,
      total_paid_amount: sums.paid,
      total_bad_amount: sums.bad,
      total_final_balance: sums.balance,
    }
  }),
} satisfies Actions
