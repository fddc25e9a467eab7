import { ref } from 'vue'
import { companyOptions, isFieldShown, companyProfile } from '@/common/companyCache'
import { ContractInvoiceServiceUrl, StockServiceUrl } from '@/shared/services'
import { getPms } from '@/common/session'
import { useAttributeForm } from '@/components/attributeForm/useAttributeForm'
import { emptyHead, headChecks } from '@/components/documents/documentHead'
import { formLine, sentLine, sumsOf } from '@/components/documents/formLines'
import { useGoodsForm } from '@/components/documents/useGoodsForm'
import { useLastEmployee } from '@/components/documents/useLastEmployee'
import type { GoodsLine } from '@/components/lines/mergeLines'
import { useLines } from '@/components/lines/useLines'
import type { SaveOptions } from '@/components/save/useSave'
import { usePage } from '@/shell/pages'
import { type ContractSide, flagsOf } from './contractSides'

/** A contract while it is drawn up, or what is left of one while an order delivers it. */
export function useContract(side: ContractSide) {
  const page = usePage()
  const contractId = Number(page.query.contractId) || 0
  const delivers = contractId > 0 && page.query.is_deliver === '1'
  page.title = `${delivers ? '交付' : '编辑'}${side.what}`
  const { contract_type, form: trade } = side
  // Amounts of purchases are rounded like those of sales.
  const priced = { ...trade, side: 'sales' } as const

  const undiscounted = (rows: GoodsLine[]) => {
    if (side.form.side === 'sales')
      for (const line of rows)
        Object.assign(line, { tax_rate: line.tax_rate || 0, tax_rate_price: line.tax_rate_price || 0 })
    return rows
  }
  const lines = useLines<GoodsLine>(trade.key, undiscounted)
  const custom = useAttributeForm({ channel_id: 18, data_id: contractId })

  /** A line of the contract names its price alike on both sides. */
  const toLine = ({ sale_price, ...stored }: Record<string, any>) => ({
    ...formLine(trade, { ...stored, [trade.price]: sale_price }),
    old_value_num: Number(stored.quantity),
  })
  function agreed(line: GoodsLine) {
    const sent = sentLine({ ...priced, price: 'sale_price' }, { ...line, sale_price: line[trade.price] })
    const bill_id = trade.side === 'purchase' && { bill_id: line.bill_id || 0 }
    return { id: (contractId && line.gid) || 0, ...sent, ...bill_id }
  }
  const delivered = (line: GoodsLine) => ({ contract_product_id: line.gid, ...sentLine(priced, line) })

  const { form, attached, record, save } = useGoodsForm({
    head: {
      ...emptyHead(),
      discount_amount: 0 as number | string,
      contract_amount_type: companyOptions()[side.amountType] ?? 1,
      /** As somebody types it. */
      total_amount: '' as number | string,
      is_need_invoice: (companyProfile().is_need_invoice ?? 0) as number | string,
    },
    load: {
      service: ContractInvoiceServiceUrl,
      action: 'GetContractInfo',
      info: 'ContactInfo',
      exists: contractId > 0,
      fields: () => ({ contractId, is_deliver: Number(delivers) }),
    },
    taken(info) {
      served(info.payee_id)
      return {
        ...info,
        have_payee_project: Number(info.payee_project_id) > 0 ? 1 : 0,
        discount_amount: Number(info.discount_amount) || 0,
      }
    },
    lists: {
      product: {
        lines,
        line: (stored) => undiscounted([toLine(stored)])[0]!,
        sent: delivers ? delivered : agreed,
      },
    },
    custom,
    checks(form) {
      const { warehouse, payee, date, lines: some, project, department } = headChecks(form, lines.rows)
      const typed = Number(form.contract_amount_type) === 2
      return delivers
        ? [
            warehouse,
            payee,
            date,
            some,
            project,
            department,
            [!lines.rows.some(isDelivered), '交付数量不能为0'],
          ]
        : [
            payee,
            date,
            [typed && !(Number(form.total_amount) > 0), '请输入合同金额'],
            some,
            project,
            department,
          ]
    },
    fields({ have_payee_project, to_warehouse_id, to_warehouse_name, ...head }) {
      const { contract_amount_type, total_amount, is_need_invoice, warehouse_id, warehouse_name, ...common } =
        head
      const fields = {
        ...common,
        channel_source_id: head.channel_source_id || 0,
        discount_amount: sumsOf(priced, lines.rows, head).discount,
      }
      if (delivers) return { op_type: 1, contract_id: contractId, warehouse_id, warehouse_name, ...fields }
      return {
        ...(contractId > 0 && { contractId }),
        ...(Number(contract_amount_type) === 2 && { total_amount }),
        contract_amount_type,
        is_need_invoice,
        contract_type,
        ...fields,
      }
    },
    done: '保存成功',
    ...(delivers
      ? { service: StockServiceUrl, action: trade.save, flags: flagsOf(side) }
      : {
          service: ContractInvoiceServiceUrl,
          action: 'SaveContract',
          // It may take lines of the purchase list, or free them.
          flags: ['update_agreement_list', 'update_purchase_list'],
          delay: 1000,
        }),
  })
  const served = useLastEmployee(form, 11)

  /** Nothing is delivered, or all that is left. */
  const emptied = ref(false)
  /** Where nothing is delivered nothing is taken off: what was comes back with the goods. */
  let discount: number | string = 0
  function turn() {
    emptied.value = !emptied.value
    if (emptied.value) discount = form.discount_amount
    else if (!Number(form.discount_amount)) form.discount_amount = discount
    lines.set(lines.rows.map((line) => ({ ...line, value_num: emptied.value ? 0 : line.old_value_num! })))
  }

  return {
    delivers,
    form,
    attached,
    custom,
    lines,
    record,
    /** Its two saves: a draft, or one that is submitted. */
    save,
    draft: { besides: { status: 0 } } as Partial<SaveOptions>,
    submitted: { besides: { status: 1 } } as Partial<SaveOptions>,
    emptied,
    turn,
    sees: !delivers || getPms(side.module, 'viewfinanceinfo') === 1,
    asksInvoice: isFieldShown('invoice'),
  }
}

const isDelivered = ({ value_num }: GoodsLine) => Number(value_num) > 0
