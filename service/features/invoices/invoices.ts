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
} from '../../core'
import { answered, checkAnswers } from '../../records/basics/answers'
import {
  type Invoice,
  billOf,
  invoice,
  invoiceSides,
  invoiceStates,
  sideOfInvoice,
  typeOfInvoice,
} from '../../records/deals/invoices'
import { chosenDebts, sumOf } from '../../records/money/openDebts'
import { makerOf } from '../../records/office/people'

// Invoices: issued for bills, or entered before there are any and written off against them later.

const { issued, early, offset } = invoiceStates

/** The bills of an invoice, and what that makes of it. Once it is issued, its bills and its amount stay. */
function covering(fields: RequestFields, old?: Invoice) {
  const names = fields.invoice_data_ids !== undefined
  if (old?.status === offset) refuse('负数对冲不能编辑,请删除后重新对冲')
  if (old?.status === issued) return names ? refuse('该发票已开具,不能再核销') : old
  if (!names && (old || fields.status === '2')) {
    if (!(Number(fields.amount ?? old?.amount) > 0)) refuse('输入金额不能为0')
    return { status: early, amount: fields.amount, bill_list: [] }
  }
  const bill_list = chosenDebts(fields.invoice_data_ids, fields.invoice_amount)
  const amount = sumOf(bill_list)
  if (!amount) refuse('开票金额不能为空')
  if (old && amount < old.amount) refuse(`核销金额小于${old.amount}`)
  return { status: issued, amount, bill_list }
}

function save({ book }: Context, { invoiceId, ...fields }: RequestFields) {
  const old = Number(invoiceId) > 0 ? book.get(invoice, invoiceId) : undefined
  const { status, amount, bill_list } = covering(fields, old)
  // It stays with its counterparty.
  const { payee_id } = old ?? fields
  const invoice_type = typeOfInvoice(old ?? fields)
  const input = { ...fields, invoice_type, payee_id, status, amount, bill_list }
  const saved = book.save(invoice, input, old?.id)
  if (!saved.category_id) refuse('请选择发票类型')
  checkAnswers(book, invoice, saved)
  return { id: saved.id }
}

/**
 * Sets a bill below 0 off against others of its counterparty. That is kept among the invoices, as one over nothing, so that
 * it can be taken back.
 */
function setOff({ book, today }: Context, { data_id, data_type, ...fields }: RequestFields) {
  const { bill, invoice_type } = billOf(book, data_id, data_type)
  const { id: item, payee_id } = bill
  const bill_list = chosenDebts(fields.invoice_data_ids, fields.invoice_amount)
  const sum = sumOf(bill_list)
  if (!sum) refuse('对冲金额不能为空')
  const open = balance(book.unrestricted, invoiceSides[invoice_type].awaits, { item, party: payee_id }).amount
  if (sum > -open) refuse(`对冲金额不能大于${Math.max(0, -open)}`)
  const { id } = book.save(invoice, {
    invoice_type,
    status: offset,
    payee_id,
    category_name: '负数对冲',
    date: today,
    bill_list: [{ id: item, money: -sum }, ...bill_list],
  })
  return { id }
}

const orders: Record<number, '-add_time' | '-date'> = { 2: '-date' }

function list(fields: RequestFields, context: Context) {
  const { book } = context
  const { start_time: from, end_time: to, category_id, payee_id } = fields
  const { rows, count } = book.list(invoice, {
    where: {
      invoice_type: typeOfInvoice(fields),
      status: fields.status === '2' ? early : [issued, offset],
      payee_id: Number(payee_id) > 0 ? payee_id : '',
      category_id: Number(category_id) > 0 ? category_id : '',
      date: { from, to },
    },
    keyword: fields.keyword,
    order: orders[Number(fields.sort_order)] ?? '-add_time',
    page: fields,
  })
  const answersOf = answered(book)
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
        attribute: answersOf(each).attribute,
      }
    }),
    RecordCount: count,
  }
}

function detail(record: Invoice, { book, company, hasRight }: Context) {
  const { bill_list: _, answers: __, ...head } = record
  const can = allowedActions(book, invoice, record, hasRight)
  const isEarly = record.status === early
  const place = new Map(record.bill_list.map(({ id }, index) => [id, index]))
  return {
    ...toReply(invoice, head),
    user_name: makerOf(company, record),
    ...answered(book)(record),
    detail_list: findLinked(book, record, sideOfInvoice(record).awaits)
      .toSorted((a, b) => place.get(a.record.id)! - place.get(b.record.id)!)
      .map((bill) => {
        const { date, amount, detail } = toLinkRow(bill)
        return {
          category_name: bill.kind.title,
          invoice_opened_amount: formatAmount(-bill.amount),
          date,
          amount,
          detail,
        }
      }),
    action_list: {
      edit: record.status === offset ? '0' : can.edit,
      delete: can.delete,
      cancellation: isEarly ? can.edit : '0',
    },
  }
}

export const ContractInvoiceService = {
  SaveInvoice: actionWithRight(addOrEditRight('invoice_list', 'invoiceId'), (fields, context) =>
    save(context, fields),
  ),
  GetInvoiceInfo: viewAction(invoice, 'invoiceId', (record, context) => ({
    InvoiceInfo: detail(record, context),
  })),
  GetInvoiceList: actionWithRight('invoice_list.show', list),
  MinusHGCancellation: actionWithRight('invoice_list.add', (fields, context) => setOff(context, fields)),
  ...approvalActions(invoice, 'InvoiceId', { remove: 'DeleteInvoice' }),
} satisfies Actions
