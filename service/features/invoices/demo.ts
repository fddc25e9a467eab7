import { type InvoiceType, invoiceStatuses, invoiceTypes } from '../../../src/shared/invoices'
import { auditStatuses } from '../../../src/shared/approvals'
import type { Seeder } from '../../sampleData'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { invoiceSides } from '../../records/deals/invoices'
import { type DebtSide, debtSides } from '../../records/money/debts'
import { ContractInvoiceService as uninvoicedBills } from './uninvoicedBills'
import { ContractInvoiceService as invoices } from './invoices'

export const dependsOn = ['contracts', 'receivables', 'settlement', 'trade']

/**
 * Adds demo data: issued and received invoices, pre-invoices, and bills that are still to be invoiced. Requires the demo
 * data of the features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ daysAgo, bookOn, callAction }) => {
  const start = bookOn(daysAgo(90))
  const findParty = (customer_name: string) => start.first(counterparty, { customer_name })!
  const requireInvoices = (side: DebtSide, code: number, ...parties: string[]) => {
    for (const payee_id of parties.map((name) => findParty(name).id))
      for (const { id: data_id } of start.all(side.kind, {
        where: { payee_id, audit_status: auditStatuses.approved, contract_id: 0 },
      }))
        callAction(0, uninvoicedBills.ChangeInvoiceUnneeded, {
          data_id,
          data_type_id: code,
          invoice_unneeded: 0,
        })
  }
  requireInvoices(
    debtSides.receivable,
    invoiceSides[invoiceTypes.output].billCodes.receivable,
    '晨光文具店',
    '南山小学',
    '云杉咖啡',
    '蓝湾健身',
    '向日葵幼儿园',
  )
  requireInvoices(
    debtSides.payable,
    invoiceSides[invoiceTypes.input].billCodes.payable,
    '恒信纸业',
    '星河印刷',
    '彩虹颜料',
  )

  let last = 20_260_100
  function saveSampleInvoice(ago: number, invoice_type: InvoiceType, party: string, fields: object): number {
    const { id: payee_id, invoice_title, tax_number } = findParty(party)
    const [special, usual] = start.all(category, { where: { category_type: 'invoicetype' }, order: 'id' })
    return callAction(ago, invoices.SaveInvoice, {
      invoice_type,
      payee_id,
      category_id: (ago % 2 ? special : (usual ?? special))!.id,
      date: daysAgo(ago),
      invoice_title: invoice_title || party,
      tax_number,
      invoice_no: `${(last += 7)}`,
      ...fields,
    }).id
  }
  /**
   * Returns request fields for an invoice that covers bills of a counterparty. `amounts` contains the remark of each bill,
   * with the amount to be invoiced.
   */
  function coverBills(invoice_type: InvoiceType, party: string, amounts: Record<string, number | 'all'>) {
    const { unopened_list } = callAction(0, uninvoicedBills.GetInvoiceUnOpenedList, {
      invoice_type,
      payee_id: findParty(party).id,
    })
    const bills = Object.entries(amounts).map(([remark, amount]) => {
      const bill = unopened_list.find(({ detail }: { detail: string }) => detail === remark)!
      return { ...bill, take: amount === 'all' ? bill.unopened_amount : amount }
    })
    return {
      invoice_data_ids: bills.map(({ data_id }) => data_id).join(),
      invoice_amount: bills.map(({ take }) => take).join(),
      invoice_data_type: bills.map(({ data_type_id }) => data_type_id).join(),
    }
  }

  saveSampleInvoice(
    33,
    invoiceTypes.output,
    '晨光文具店',
    coverBills(invoiceTypes.output, '晨光文具店', { 开学季备货: 'all', 橱窗陈列: 'all' }),
  )
  saveSampleInvoice(51, invoiceTypes.output, '南山小学', {
    ...coverBills(invoiceTypes.output, '南山小学', { 校庆会场布置: 8000 }),
    remark: '首期款',
  })
  saveSampleInvoice(
    30,
    invoiceTypes.input,
    '恒信纸业',
    coverBills(invoiceTypes.input, '恒信纸业', { 特种纸一批: 'all', 季度用纸: 5000 }),
  )
  saveSampleInvoice(
    58,
    invoiceTypes.input,
    '星河印刷',
    coverBills(invoiceTypes.input, '星河印刷', { 宣传册印刷: 'all' }),
  )

  const preInvoiceFields = { status: invoiceStatuses.preInvoice, remark: '客户要求先开发票' }
  saveSampleInvoice(5, invoiceTypes.output, '海棠花艺', { ...preInvoiceFields, amount: 2600 })
  const invoiceId = saveSampleInvoice(47, invoiceTypes.output, '云杉咖啡', {
    ...preInvoiceFields,
    amount: 2160,
  })
  saveSampleInvoice(44, invoiceTypes.output, '云杉咖啡', {
    ...preInvoiceFields,
    invoiceId,
    ...coverBills(invoiceTypes.output, '云杉咖啡', { 杯套和纸袋: 'all' }),
  })

  const [light] = start.all(debtSides.receivable.kind, {
    where: { payee_id: findParty('蓝湾健身').id },
    limit: 1,
  })
  callAction(2, uninvoicedBills.ChangeInvoiceUnneeded, {
    data_id: light!.id,
    data_type_id: 2,
    invoice_unneeded: 1,
  })
}
