import type { Seeder } from '../../sampleData'
import { category } from '../../records/basics/categories'
import { counterparty } from '../../records/basics/counterparties'
import { type DebtSide, debtSides } from '../../records/money/debts'
import { ContractInvoiceService as awaiting } from './awaiting'
import { ContractInvoiceService as invoices } from './invoices'

export const dependsOn = ['contracts', 'receivables', 'settlement', 'trade']

/** Invoices both ways: over one bill and over several, before their bills and written off since; and what still awaits one. */
export const seedDemo: Seeder = ({ daysAgo, bookOn, callAction }) => {
  const start = bookOn(daysAgo(90))
  const partyOf = (customer_name: string) => start.first(counterparty, { customer_name })!
  const needInvoices = (side: DebtSide, code: 2 | 4, ...parties: string[]) => {
    for (const payee_id of parties.map((name) => partyOf(name).id))
      for (const { id: data_id } of start.all(side.kind, {
        where: { payee_id, audit_status: 3, contract_id: 0 },
      }))
        callAction(0, awaiting.ChangeInvoiceUnneeded, { data_id, data_type_id: code, invoice_unneeded: 0 })
  }
  needInvoices(debtSides.receivable, 2, '晨光文具店', '南山小学', '云杉咖啡', '蓝湾健身', '向日葵幼儿园')
  needInvoices(debtSides.payable, 4, '恒信纸业', '星河印刷', '彩虹颜料')

  let last = 20_260_100
  function issue(ago: number, invoice_type: 1 | 2, party: string, fields: object): number {
    const { id: payee_id, invoice_title, tax_number } = partyOf(party)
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
  /** The bills of a counterparty that an invoice covers, by their remarks: how much of each, or all. */
  function covering(invoice_type: 1 | 2, party: string, amounts: Record<string, number | 'all'>) {
    const { unopened_list } = callAction(0, awaiting.GetInvoiceUnOpenedList, {
      invoice_type,
      payee_id: partyOf(party).id,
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

  issue(33, 1, '晨光文具店', covering(1, '晨光文具店', { 开学季备货: 'all', 橱窗陈列: 'all' }))
  issue(51, 1, '南山小学', { ...covering(1, '南山小学', { 校庆会场布置: 8000 }), remark: '首期款' })
  issue(30, 2, '恒信纸业', covering(2, '恒信纸业', { 特种纸一批: 'all', 季度用纸: 5000 }))
  issue(58, 2, '星河印刷', covering(2, '星河印刷', { 宣传册印刷: 'all' }))

  const early = { status: 2, remark: '客户要求先开发票' }
  issue(5, 1, '海棠花艺', { ...early, amount: 2600 })
  const invoiceId = issue(47, 1, '云杉咖啡', { ...early, amount: 2160 })
  issue(44, 1, '云杉咖啡', { ...early, invoiceId, ...covering(1, '云杉咖啡', { 杯套和纸袋: 'all' }) })

  const [light] = start.all(debtSides.receivable.kind, {
    where: { payee_id: partyOf('蓝湾健身').id },
    limit: 1,
  })
  callAction(2, awaiting.ChangeInvoiceUnneeded, { data_id: light!.id, data_type_id: 2, invoice_unneeded: 1 })
}
