import { type Actions, type Context, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  kinds,
  jsonPath,
  parsePage,
  keywordCondition,
  formatAmounts,
} from '../../core'
import { counterparty } from '../../records/masterData/counterparties'
import {
  billCodesByKind,
  requireBillToInvoice,
  invoiceFlows,
  getInvoiceSide,
} from '../../records/deals/invoices'
import { deriveInvoicedAmount } from '../../records/money/invoicing'

// Lists of what is still to be invoiced, by bill and by counterparty.

interface Row {
  id: number
  revision: number
  kind: string
  date: string
  amount: number
  /** Amount that isn't invoiced yet. */
  open: number
  /** Amount of the bill that isn't paid yet. */
  balance: number
  detail: string
  payee_project_name: string
  /** Number of rows on all pages. */
  count: number
}

/** Ledger with the open amount of each kind of record. */
const openAmountLedgers = {
  receivable: 'receivable',
  payable: 'payable',
  salesContract: 'contract.money',
  purchaseContract: 'contract.money',
}

/**
 * Lists the bills of a counterparty that are to be invoiced, or those that need no invoice, oldest first. Returns one page,
 * or all without `pageSize`.
 */
function listUninvoicedBills(book: Book, fields: RequestFields) {
  const { uninvoicedLedger, unneededLedger } = getInvoiceSide(fields)
  const { size, offset } = fields.pageSize ? parsePage(fields) : { size: -1, offset: 0 } // -1: all rows
  const [matches, keyword] = keywordCondition(fields.keyword)
  // Bills add to these ledgers, invoices subtract from the first one. The bill's own posting (`record = item`) has its date.
  return book.query<Row>(
    `select r.id, r.revision, r.kind, r.date, r.amount, yuan(open) as open, count,
       coalesce(r.fields ->> 'detail', r.fields ->> 'remark', '') as detail,
       coalesce(r.fields ->> 'payee_project_name', '') as payee_project_name,
       (select yuan(total(amount)) from effects
        where book = @book and ledger = @balances ->> r.kind and item = r.id) as balance
     from (select item, sum(amount) as open, min(date) filter (where record = item) as day, count(*) over () as count
       from effects where book = @book and ledger = @ledger and party = @party
         and (@keyword = '' or exists (select 1 from records where id = item and ${matches}))
       group by item having open <> 0 order by day, item limit @size offset @offset)
     cross join records r on r.id = item order by day, item`,
    {
      ledger: fields.invoice_unneeded === '1' ? unneededLedger : uninvoicedLedger,
      party: Number(fields.payee_id) || 0,
      keyword,
      balances: JSON.stringify(openAmountLedgers),
      size,
      offset,
    },
  )
}

interface PartyRow {
  payee_id: number
  payee_name: string
  /** Amounts that are still to be invoiced, are invoiced, and belong to pre-invoices. */
  unopened: number
  opened: number
  early: number
  /** Number of rows, and their totals, on all pages. */
  count: number
  all_unopened: number
  all_opened: number
}

/**
 * Lists counterparties with their amounts that are to be invoiced, are invoiced, or belong to pre-invoices, highest first. A
 * search also finds counterparties without any amounts, since a pre-invoice can be issued before the first bill.
 */
function listInvoiceParties(book: Book, fields: RequestFields) {
  const { uninvoicedLedger, preInvoiceLedger } = getInvoiceSide(fields)
  const [matches, keyword] = keywordCondition(fields.keyword, 'party.words')
  return book.query<PartyRow>(
    `select party.id as payee_id, party.fields ->> ${jsonPath(counterparty, 'customer_name')} as payee_name, count(*) over () as count,
       coalesce(unopened, 0) as unopened, coalesce(opened, 0) as opened, coalesce(early, 0) as early,
       total(unopened) over () as all_unopened, total(opened) over () as all_opened
     from records party ${keyword ? 'left' : ''} join
       (select party as of, yuan(total(amount) filter (where ledger = @uninvoicedLedger)) as unopened,
          yuan(total(-amount) filter (where flow = ${invoiceFlows.issued})) as opened,
          yuan(total(amount) filter (where ledger = @preInvoiceLedger)) as early
        from effects where book = @book and ledger in (@uninvoicedLedger, @preInvoiceLedger) group by party) on of = party.id
     where party.book = @book and party.kind = 'counterparty' and party.deleted = 0 and ${matches}
     order by unopened desc, opened desc, payee_id limit @size offset @offset`,
    { uninvoicedLedger, preInvoiceLedger, keyword, ...parsePage(fields) },
  )
}

/** Changes whether a bill has to be invoiced. That needs no approval, and is possible in a locked month. */
function changeInvoiceNeed(
  { book }: Context,
  { data_id, data_type_id, invoice_unneeded }: RequestFields,
): void {
  const { kind, bill, side } = requireBillToInvoice(book, data_id, data_type_id)
  const is_need_invoice = invoice_unneeded === '1' ? 0 : 1
  const { invoiced_amount } = deriveInvoicedAmount(side)({ ...bill, is_need_invoice }, book.withHiddenRecords)
  book.patch(kind, bill.id, { is_need_invoice, invoiced_amount }, { ignorePeriodLocks: true })
}

export const ContractInvoiceService = {
  GetInvoiceCustomerList: actionWithRight('invoice_list.show', (fields, { book }) => {
    const rows = listInvoiceParties(book, fields)
    const totals = rows[0] ?? { count: 0, all_unopened: 0, all_opened: 0 }
    return {
      CustomerList: rows.map(({ payee_id, payee_name, unopened, opened, early }) => ({
        payee_id,
        payee_name,
        ...formatAmounts({ unopened_amount: unopened, opened_amount: opened, pre_opened_amount: early }),
      })),
      RecordCount: totals.count,
      ...formatAmounts({
        total_unopened_amount: totals.all_unopened,
        total_opened_amount: totals.all_opened,
      }),
    }
  }),

  GetInvoiceUnOpenedList: actionWithRight(['invoice_list.show', 'invoice_list.add'], (fields, { book }) => {
    const rows = listUninvoicedBills(book, fields)
    return {
      unopened_list: rows.map(({ id, kind, open, amount, balance, count: _, ...row }) => ({
        id,
        data_id: id,
        data_type_id: billCodesByKind[kind]!,
        data_type_name: kinds.get(kind)!.title,
        ...row,
        ...formatAmounts({ amount, unopened_amount: open, amount_balance: balance }),
      })),
      RecordCount: rows[0]?.count ?? 0,
    }
  }),

  ChangeInvoiceUnneeded: actionWithRight('invoice_list.edit', (fields, context) =>
    changeInvoiceNeed(context, fields),
  ),
} satisfies Actions
