import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  kinds,
  jsonPath,
  parsePage,
  toSearchTerm,
  formatAmounts,
} from '../../core'
import { counterparty } from '../../records/basics/counterparties'
import { billCodes, billOf, invoiceFlows, sideOfInvoice } from '../../records/deals/invoices'
import { coveredOf } from '../../records/money/invoicing'

// What is still to be invoiced: bill by bill, or counterparty by counterparty.

interface Row {
  id: number
  revision: number
  kind: string
  date: string
  amount: number
  open: number
  /** What is left to pay of it. */
  balance: number
  detail: string
  payee_project_name: string
  count: number
}

/** Where it stands what is left to pay of a record. */
const balances = {
  receivable: 'receivable',
  payable: 'payable',
  salesContract: 'contract.money',
  purchaseContract: 'contract.money',
}

/** A counterparty's bills that await an invoice, or need none, the oldest first: a page of them, or all. */
function awaiting(book: Book, fields: RequestFields) {
  const { awaits, unneeded } = sideOfInvoice(fields)
  const { size, offset } = fields.pageSize ? parsePage(fields) : { size: -1, offset: 0 }
  return book.query<Row>(
    `select r.id, r.revision, r.kind, r.date, r.amount, yuan(open) as open, count,
       coalesce(r.fields ->> 'detail', r.fields ->> 'remark', '') as detail,
       coalesce(r.fields ->> 'payee_project_name', '') as payee_project_name,
       (select yuan(total(amount)) from effects
        where book = @book and ledger = @balances ->> r.kind and item = r.id) as balance
     from (select item, sum(amount) as open, min(date) filter (where record = item) as day, count(*) over () as count
       from effects where book = @book and ledger = @ledger and party = @party
         and (@keyword = '' or instr((select words from records where id = item), @keyword) > 0)
       group by item having open <> 0 order by day, item limit @size offset @offset)
     cross join records r on r.id = item order by day, item`,
    {
      ledger: fields.invoice_unneeded === '1' ? unneeded : awaits,
      party: Number(fields.payee_id) || 0,
      keyword: toSearchTerm(fields.keyword),
      balances: JSON.stringify(balances),
      size,
      offset,
    },
  )
}

interface Party {
  payee_id: number
  payee_name: string
  unopened: number
  opened: number
  early: number
  count: number
  all_unopened: number
  all_opened: number
}

/**
 * With whom there is something to invoice, or was, the most of it first. Whoever is looked for is found in any case: an
 * invoice may well come before the first bill.
 */
function parties(book: Book, fields: RequestFields) {
  const { awaits, early } = sideOfInvoice(fields)
  const keyword = toSearchTerm(fields.keyword)
  return book.query<Party>(
    `select party.id as payee_id, party.fields ->> ${jsonPath(counterparty, 'customer_name')} as payee_name, count(*) over () as count,
       coalesce(unopened, 0) as unopened, coalesce(opened, 0) as opened, coalesce(early, 0) as early,
       total(unopened) over () as all_unopened, total(opened) over () as all_opened
     from records party ${keyword ? 'left' : ''} join
       (select party as of, yuan(total(amount) filter (where ledger = @awaits)) as unopened,
          yuan(total(-amount) filter (where flow = ${invoiceFlows.issued})) as opened,
          yuan(total(amount) filter (where ledger = @early)) as early
        from effects where book = @book and ledger in (@awaits, @early) group by party) on of = party.id
     where party.book = @book and party.kind = 'counterparty' and party.deleted = 0 and instr(party.words, @keyword) > 0
     order by unopened desc, opened desc, payee_id limit @size offset @offset`,
    { awaits, early, keyword, ...parsePage(fields) },
  )
}

/** Whether a bill needs an invoice is for its invoices alone: no approver is asked, and a sealed one may still need one. */
function change({ book }: Context, { data_id, data_type_id, invoice_unneeded }: RequestFields): void {
  const { kind, bill, side } = billOf(book, data_id, data_type_id)
  const is_need_invoice = invoice_unneeded === '1' ? 0 : 1
  const covered = coveredOf(side)({ ...bill, is_need_invoice }, book.unrestricted)
  book.patch(kind, bill.id, { is_need_invoice, ...covered }, { ignorePeriodLocks: true })
}

export const ContractInvoiceService = {
  GetInvoiceCustomerList: actionWithRight('invoice_list.show', (fields, { book }) => {
    const rows = parties(book, fields)
    const [{ count, all_unopened, all_opened } = { count: 0, all_unopened: 0, all_opened: 0 }] = rows
    return {
      CustomerList: rows.map(({ payee_id, payee_name, unopened, opened, early }) => ({
        payee_id,
        payee_name,
        ...formatAmounts({ unopened_amount: unopened, opened_amount: opened, pre_opened_amount: early }),
      })),
      RecordCount: count,
      ...formatAmounts({ total_unopened_amount: all_unopened, total_opened_amount: all_opened }),
    }
  }),

  GetInvoiceUnOpenedList: actionWithRight(['invoice_list.show', 'invoice_list.add'], (fields, { book }) => {
    const rows = awaiting(book, fields)
    return {
      unopened_list: rows.map(({ id, kind, open, amount, balance, count: _, ...row }) => ({
        id,
        data_id: id,
        data_type_id: billCodes[kind]!,
        data_type_name: kinds.get(kind)!.title,
        ...row,
        ...formatAmounts({ amount, unopened_amount: open, amount_balance: balance }),
      })),
      RecordCount: rows[0]?.count ?? 0,
    }
  }),

  ChangeInvoiceUnneeded: actionWithRight('invoice_list.edit', (fields, context) => change(context, fields)),
} satisfies Actions
