import { invoiceStatuses } from '../../../src/shared/invoices'
import { sortOrderCodes } from '../../../src/shared/reports'
import {
  type Actions,
  type Context,
  approvalActions,
  actionWithRight,
  addOrEditRight,
  viewAction,
} from '../../actions'
import {
  type RequestFields,
  allowedActions,
  toLinkRow,
  balance,
  findLinked,
  refuse,
  toReply,
  formatAmount,
  positiveId,
} from '../../core'
import {
  createCustomFieldFormatter,
  requireUniqueCustomFields,
} from '../../records/masterData/customFieldValues'
import {
  type Invoice,
  requireBillToInvoice,
  invoice,
  invoiceSides,
  getInvoiceSide,
  parseInvoiceType,
} from '../../records/deals/invoices'
import { parseSettledDebts, sumSettledDebts } from '../../records/money/openDebts'
import { creatorName } from '../../records/office/users'

// Invoices for bills, and pre-invoices, which are assigned to bills later.

const { issued, preInvoice, offset } = invoiceStatuses

/**
 * Returns the status, amount and bills that an invoice gets from a request. Once an invoice is issued for bills, these can't
 * be changed.
 */
function parseCoveredBills(fields: RequestFields, stored?: Invoice) {
  const hasBills = fields.invoice_data_ids !== undefined
  if (stored?.status === offset) refuse('负数对冲不能编辑,请删除后重新对冲')
  if (stored?.status === issued) return hasBills ? refuse('该发票已开具,不能再核销') : stored
  const staysPreInvoice = !hasBills && (stored || fields.status === String(preInvoice))
  if (staysPreInvoice) {
    if (!(Number(fields.amount ?? stored?.amount) > 0)) refuse('输入金额不能为0')
    return { status: preInvoice, amount: fields.amount, bill_list: [] }
  }
  const bill_list = parseSettledDebts(fields.invoice_data_ids, fields.invoice_amount)
  const amount = sumSettledDebts(bill_list)
  if (!amount) refuse('开票金额不能为空')
  // The bills that a pre-invoice is assigned to have to cover its whole amount.
  if (stored && amount < stored.amount) refuse(`核销金额小于${stored.amount}`)
  return { status: issued, amount, bill_list }
}

function saveInvoice({ book }: Context, { invoiceId, ...fields }: RequestFields) {
  const stored = Number(invoiceId) > 0 ? book.get(invoice, invoiceId) : undefined
  const { status, amount, bill_list } = parseCoveredBills(fields, stored)
  // The type and the counterparty of a stored invoice can't be changed.
  const { payee_id } = stored ?? fields
  const invoice_type = parseInvoiceType(stored ?? fields)
  const saved = book.save(
    invoice,
    { ...fields, invoice_type, payee_id, status, amount, bill_list },
    stored?.id,
  )
  if (!saved.category_id) refuse('请选择发票类型')
  requireUniqueCustomFields(book, invoice, saved)
  return { id: saved.id }
}

/**
 * Offsets a negative bill against other bills of its counterparty. The offset is stored as an invoice with amount 0, so that
 * it can be deleted.
 */
function offsetNegativeBill({ book, today }: Context, { data_id, data_type, ...fields }: RequestFields) {
  const { bill: negativeBill, invoice_type } = requireBillToInvoice(book, data_id, data_type)
  const { id: negativeBillId, payee_id } = negativeBill
  const offsetBills = parseSettledDebts(fields.invoice_data_ids, fields.invoice_amount)
  const sum = sumSettledDebts(offsetBills)
  if (!sum) refuse('对冲金额不能为空')
  const uninvoiced = balance(book.withHiddenRecords, invoiceSides[invoice_type].uninvoicedLedger, {
    item: negativeBillId,
    party: payee_id,
  })
  const availableAmount = -uninvoiced.amount
  if (sum > availableAmount) refuse(`对冲金额不能大于${Math.max(0, availableAmount)}`)
  const { id } = book.save(invoice, {
    invoice_type,
    status: offset,
    payee_id,
    category_name: '负数对冲',
    date: today,
    bill_list: [{ id: negativeBillId, money: -sum }, ...offsetBills],
  })
  return { id }
}

const sortOrders: Record<number, '-add_time' | '-date'> = { [sortOrderCodes.date]: '-date' }

function listInvoices(fields: RequestFields, context: Context) {
  const { book } = context
  const { start_time: from, end_time: to, category_id, payee_id } = fields
  const { rows, count } = book.list(invoice, {
    where: {
      invoice_type: parseInvoiceType(fields),
      status: fields.status === String(preInvoice) ? preInvoice : [issued, offset],
      payee_id: positiveId(payee_id),
      category_id: positiveId(category_id),
      date: { from, to },
    },
    keyword: fields.keyword,
    order: sortOrders[Number(fields.sort_order)] ?? '-add_time',
    page: fields,
  })
  const formatCustomFields = createCustomFieldFormatter(book)
  return {
    InvoiceList: rows.map((each) => {
      const { id, revision, category_name, amount, invoice_title, date, remark, invoice_type, status } = each
      return {
        id,
        revision,
        category_name,
        amount: formatAmount(amount),
        invoice_title,
        date,
        remark,
        invoice_type,
        status,
        attribute: formatCustomFields(each).attribute,
      }
    }),
    RecordCount: count,
  }
}

function toDetailReply(record: Invoice, { book, company, hasRight }: Context) {
  const { bill_list: _, answers: __, ...head } = record
  const allowed = allowedActions(book, invoice, record, hasRight)
  const isPreInvoice = record.status === preInvoice
  const { uninvoicedLedger } = getInvoiceSide(record)
  const indexByBillId = new Map(record.bill_list.map(({ id }, index) => [id, index]))
  const coveredBills = findLinked(book, record, uninvoicedLedger).toSorted(
    (a, b) => indexByBillId.get(a.record.id)! - indexByBillId.get(b.record.id)!,
  )
  return {
    ...toReply(invoice, head),
    user_name: creatorName(company, record),
    ...createCustomFieldFormatter(book)(record),
    detail_list: coveredBills.map((bill) => {
      const { date, amount, detail } = toLinkRow(bill)
      const invoicedAmount = -bill.amount // the ledger contains what is still to be invoiced
      return {
        category_name: bill.kind.title,
        invoice_opened_amount: formatAmount(invoicedAmount),
        date,
        amount,
        detail,
      }
    }),
    action_list: {
      edit: record.status === offset ? '0' : allowed.edit,
      delete: allowed.delete,
      cancellation: isPreInvoice ? allowed.edit : '0', // assigns it to bills
    },
  }
}

export const ContractInvoiceService = {
  SaveInvoice: actionWithRight(addOrEditRight('invoice_list', 'invoiceId'), (fields, context) =>
    saveInvoice(context, fields),
  ),
  GetInvoiceInfo: viewAction(invoice, 'invoiceId', (record, context) => ({
    InvoiceInfo: toDetailReply(record, context),
  })),
  GetInvoiceList: actionWithRight('invoice_list.show', listInvoices),
  MinusHGCancellation: actionWithRight('invoice_list.add', (fields, context) =>
    offsetNegativeBill(context, fields),
  ),
  ...approvalActions(invoice, 'InvoiceId', { remove: 'DeleteInvoice' }),
} satisfies Actions
