import { ref } from 'vue'
import { companyOptions, isFieldShown, companyProfile } from '@/common/companyCache'
import { ContractInvoiceServiceUrl, StockServiceUrl } from '@/shared/services'
import {
  documentTypes,
  contractAmountTypes,
  lastEmployeeSources,
  contractSaveStatuses,
} from '@/shared/documents'
import { channelIds } from '@/shared/customFields'
import { getPms } from '@/common/session'
import { useAttributeForm } from '@/components/attributeForm/useAttributeForm'
import { emptyHead, headChecks } from '@/components/documents/documentHead'
import {
  toFormLine,
  lineRequestFields,
  purchaseListRequestFields,
  calculateFormTotals,
} from '@/components/documents/formLines'
import { useCustomerPrices } from '@/components/documents/useCustomerPrices'
import { useGoodsForm } from '@/components/documents/useGoodsForm'
import { useLastEmployee } from '@/components/documents/useLastEmployee'
import type { GoodsLine } from '@/components/lines/mergeLines'
import { useFormLines } from '@/components/lines/useFormLines'
import type { SaveOptions } from '@/components/save/useSave'
import { usePage } from '@/shell/pages'
import { type ContractSide, contractFlags } from './contractSides'

/**
 * Provides the form of a contract. With `is_deliver=1` in the page's query, it is the form of an order that delivers what is
 * left of the contract.
 */
export function useContractForm(side: ContractSide) {
  const page = usePage()
  const contractId = Number(page.query.contractId) || 0
  const isDelivery = contractId > 0 && page.query.is_deliver === '1'
  page.title = `${isDelivery ? '交付' : '编辑'}${side.label}`
  const { contract_type, documentSide } = side
  // Amounts of purchase contracts are rounded like those of sales.
  const pricing = { ...documentSide, name: 'sales' } as const

  /** Sets the discount of a sales line to 0 if it has none. `tax_rate` is in percent, `tax_rate_price` in yuan. */
  function fillInDiscount(line: GoodsLine) {
    if (documentSide.name !== 'sales') return
    line.tax_rate ||= 0
    line.tax_rate_price ||= 0
  }
  const lines = useFormLines<GoodsLine>(documentSide.linesKey, (picked) => picked.forEach(fillInDiscount))
  const custom = useAttributeForm({ channel_id: channelIds.contract, data_id: contractId })

  /** Contracts of both sides store the price in `sale_price`. */
  function toContractFormLine({ sale_price, ...stored }: Record<string, any>) {
    const line = {
      ...toFormLine(documentSide, { ...stored, [documentSide.priceField]: sale_price }),
      old_value_num: Number(stored.quantity),
    }
    fillInDiscount(line)
    return line
  }
  function contractLineRequestFields(line: GoodsLine) {
    const sent = lineRequestFields(
      { ...pricing, priceField: 'sale_price' },
      { ...line, sale_price: line[documentSide.priceField] },
    )
    const purchaseListFields = documentSide.name === 'purchase' && purchaseListRequestFields(line)
    return { id: (contractId && line.gid) || 0, ...sent, ...purchaseListFields }
  }
  const deliveryLineRequestFields = (line: GoodsLine) => ({
    contract_product_id: line.gid,
    ...lineRequestFields(pricing, line),
  })

  const { form, attached, record, save } = useGoodsForm({
    head: {
      ...emptyHead(),
      discount_amount: 0 as number | string,
      contract_amount_type: companyOptions()[side.amountTypeOption] ?? 1,
      /** Total that the user enters, if it isn't calculated. */
      total_amount: '' as number | string,
      is_need_invoice: (companyProfile().is_need_invoice ?? 0) as number | string,
    },
    load: {
      service: ContractInvoiceServiceUrl,
      action: 'GetContractInfo',
      info: 'ContactInfo',
      exists: contractId > 0,
      fields: () => ({ contractId, is_deliver: Number(isDelivery) }),
    },
    toFormFields(info) {
      keepEmployeeOf(info.payee_id)
      keepPricesOf(info.payee_id)
      return {
        ...info,
        have_payee_project: Number(info.payee_project_id) > 0 ? 1 : 0, // shows the row for the sub-unit
        discount_amount: Number(info.discount_amount) || 0,
      }
    },
    lists: {
      product: {
        lines,
        toFormLine: toContractFormLine,
        toRequestLine: isDelivery ? deliveryLineRequestFields : contractLineRequestFields,
      },
    },
    custom,
    checks(form) {
      const { warehouse, payee, date, lines: linesCheck, project, department } = headChecks(form, lines.rows)
      const hasEnteredAmount = Number(form.contract_amount_type) === contractAmountTypes.entered
      return isDelivery
        ? [
            warehouse,
            payee,
            date,
            linesCheck,
            project,
            department,
            [!lines.rows.some(hasQuantity), '交付数量不能为0'],
          ]
        : [
            payee,
            date,
            [hasEnteredAmount && !(Number(form.total_amount) > 0), '请输入合同金额'],
            linesCheck,
            project,
            department,
          ]
    },
    fields({ have_payee_project, to_warehouse_id, to_warehouse_name, ...head }) {
      const { warehouse_id, warehouse_name, ...headWithoutWarehouse } = head
      const { contract_amount_type, total_amount, is_need_invoice, ...commonHead } = headWithoutWarehouse
      const commonFields = {
        ...commonHead,
        channel_source_id: head.channel_source_id || 0,
        discount_amount: calculateFormTotals(pricing, lines.rows, head).discount,
      }
      // A delivery is saved as an order with the contract's id.
      if (isDelivery)
        return {
          op_type: documentTypes.order,
          contract_id: contractId,
          warehouse_id,
          warehouse_name,
          ...commonFields,
        }
      const hasEnteredAmount = Number(contract_amount_type) === contractAmountTypes.entered
      return {
        ...(contractId > 0 && { contractId }),
        ...(hasEnteredAmount && { total_amount }),
        contract_amount_type,
        is_need_invoice,
        contract_type,
        ...commonFields,
      }
    },
    successMessage: '保存成功',
    ...(isDelivery
      ? { service: StockServiceUrl, action: documentSide.saveAction, flags: contractFlags(side) }
      : {
          service: ContractInvoiceServiceUrl,
          action: 'SaveContract',
          // The contract may take lines from the purchase list, or return them.
          flags: ['update_agreement_list', 'update_purchase_list'],
          delayMs: 1000,
        }),
  })
  const keepEmployeeOf = useLastEmployee(form, lastEmployeeSources.all)
  const keepPricesOf =
    documentSide.name === 'sales'
      ? useCustomerPrices(form, lines, {
          comeType: documentSide.comeTypes[documentTypes.order],
          storedLines: 'keep', // what was agreed in the contract
        })
      : () => {}

  /** Whether the user has set all quantities of the delivery to 0. */
  const hasNoQuantities = ref(false)
  /** Discount before the quantities were set to 0. Without goods there is no discount. */
  let previousDiscount: number | string = 0
  function toggleQuantities() {
    hasNoQuantities.value = !hasNoQuantities.value
    if (hasNoQuantities.value) previousDiscount = form.discount_amount
    else if (!Number(form.discount_amount)) form.discount_amount = previousDiscount
    lines.set(
      lines.rows.map((line) => ({ ...line, value_num: hasNoQuantities.value ? 0 : line.old_value_num! })),
    )
  }

  return {
    isDelivery,
    form,
    attached,
    custom,
    lines,
    record,
    /** Options for the two ways to save a contract: as a draft, or submitted for approval. */
    save,
    draftOptions: { extraFields: { status: contractSaveStatuses.draft } } as Partial<SaveOptions>,
    submitOptions: { extraFields: { status: contractSaveStatuses.submitted } } as Partial<SaveOptions>,
    hasNoQuantities,
    toggleQuantities,
    canSeeAmounts: !isDelivery || getPms(side.module, 'viewfinanceinfo') === 1,
    showsInvoiceSwitch: isFieldShown('invoice'),
  }
}

const hasQuantity = ({ value_num }: GoodsLine) => Number(value_num) > 0
