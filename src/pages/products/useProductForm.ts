import { computed, reactive, ref } from 'vue'
import { joinAttachments, splitAttachments, uploadError } from '@/shared/attachments'
import { callService, silent } from '@/common/serviceClient'
import { StockServiceUrl, UserServiceUrl } from '@/shared/services'
import { productTypes } from '@/shared/comeTypes'
import { channelIds } from '@/shared/customFields'
import { getPms } from '@/common/session'
import { useAttributeForm } from '@/components/attributeForm/useAttributeForm'
import type { GoodsLine } from '@/components/lines/mergeLines'
import { useFormLines } from '@/components/lines/useFormLines'
import { useRecord } from '@/components/record/useRecord'
import { useSave } from '@/components/save/useSave'
import { useResultFields, usePage } from '@/shell/pages'
import {
  type BookSettings,
  commissionFields,
  isFieldRequired,
  isFieldShown,
  emptyProductForm,
  productChecks,
  requiredProductFieldChecks,
  type OptionalField,
} from './productRecord'
import { type ProductFormConfig, viceUnitFields } from './productFormConfigs'
import { useOpeningStock } from './useOpeningStock'

/** Converts a part of an assembled product into the row that is sent. */
const toPart = (line: GoodsLine) => ({
  product_id: line.id,
  product_name: line.product_name,
  unit: line.unit,
  allow_decimal: line.allow_decimal,
  sale_price: line.sale_price,
  purchase_price: line.purchase_price,
  quantity: line.value_num,
  discount_amount: 0,
  tax_rate: 0,
  amount: Number(line.value_num) * Number(line.sale_price),
  remark: '',
})

/** State and functions of the product form, for goods, services and assembled products. */
export function useProductForm(config: ProductFormConfig) {
  const page = usePage()
  const productId = Number(page.query.productId) || 0
  page.title = config.titles[productId ? 1 : 0]!

  const form = reactive(emptyProductForm())
  const pickedFields = useResultFields<
    Record<string, string | number> & Record<'category_name' | 'unit', string | number>
  >({
    category_id: '',
    category_name: '',
    unit: '',
    is_multi_unit: 0,
    ...Object.fromEntries(viceUnitFields.map((name) => [name, ''])),
    payee_id: 0,
    payee_name: '',
    employee_id: 0,
    employee_name: '',
  })
  const product = computed<Record<string, string | number>>(() => ({
    ...form,
    ...pickedFields,
    technical_erector_id: pickedFields.employee_id!,
    technical_erector_name: pickedFields.employee_name!,
  }))

  const attached = ref(splitAttachments())
  const customFields = useAttributeForm({ channel_id: channelIds.product, data_id: productId })
  const parts = config.isAssembled ? useFormLines('group_goods_select_goods') : undefined

  /** Optional fields are hidden until these settings are loaded. Services always show all fields. */
  const bookSettings = ref<BookSettings>({})
  const areSettingsLoaded = ref(!config.isKeptInStock)
  if (config.isKeptInStock)
    void callService(UserServiceUrl, 'GetBookInfo', {}, silent).then((reply) => {
      if (reply) bookSettings.value = reply.BookInfo
      areSettingsLoaded.value = true
    })
  const isVisible = (name: OptionalField) => !config.isKeptInStock || isFieldShown(bookSettings.value, name)
  const isRequired = (name: string) => isFieldRequired(bookSettings.value, name)
  /** Whether the fields for commissions are visible. */
  const isExpanded = ref(false)

  let storedSerialSetting: string | number = 0
  /** The purchase price when the form was loaded. For an assembled product, it may have been calculated from the parts. */
  let storedPrice: unknown
  const openingStock = useOpeningStock(productId, () => form.is_serial_number)

  const record = useRecord({
    service: StockServiceUrl,
    action: 'GetProductInfo',
    info: 'ProductInfo',
    exists: productId > 0,
    fields: () => ({ productId }),
    onLoaded(info: Record<string, any>) {
      const fields: Record<string, string | number>[] = [form, pickedFields]
      for (const part of fields) for (const name of Object.keys(part)) part[name] = info[name] ?? ''
      pickedFields.employee_id = info.technical_erector_id || 0
      pickedFields.employee_name = info.technical_erector_name || ''
      storedSerialSetting = info.is_serial_number
      storedPrice = info.purchase_price
      attached.value = splitAttachments(info.attach_list)
      parts?.set(
        (info.assemble_list ?? []).map(({ quantity, ...part }: GoodsLine) => ({
          ...part,
          stock_count: Number(part.stock_count),
          value_num: Number(quantity),
        })),
      )
    },
  })

  const save = useSave({
    checks: () => {
      if (form.sale_price === '') form.sale_price = 0
      if (commissionFields.some(isRequired)) isExpanded.value = true // a message may name one of these fields
      return [
        ...productChecks(product.value),
        customFields.findError,
        ...(parts ? [[!parts.rows.length, '请添加产品'] as [boolean, string]] : []),
        ...(config.isKeptInStock ? requiredProductFieldChecks(product.value, bookSettings.value) : []),
        () => uploadError(attached.value),
      ]
    },
    service: StockServiceUrl,
    action: config.action,
    fields: () => ({
      productId: productId || undefined,
      ...Object.fromEntries(config.requestFields.map((name) => [name, product.value[name]])),
      ...openingStock.toRequestFields(!config.isAssembled),
      ...(!config.isKeptInStock && { product_type: productTypes.service }),
      ...joinAttachments(attached.value, { pictureIds: true }),
      ...customFields.requestFields(),
      ...(parts && { product_data: parts.rows.map(toPart) }),
      // If the price hasn't changed since, the service doesn't store it, so that it keeps following the prices of the parts.
      ...(parts && productId && { shown_price: storedPrice }),
    }),
    flags: productId ? ['sync_goods', 'sync_goods_detail'] : ['sync_goods'],
    successMessage: '成功',
  })

  return {
    form,
    pickedFields,
    attached,
    customFields,
    parts,
    openingStock,
    record,
    save,
    isVisible,
    isRequired,
    isExpanded,
    /** True until the settings and the custom fields are loaded. */
    isWaiting: computed(() => !areSettingsLoaded.value || !customFields.isLoaded),
    hasCommissionFields: computed(() => commissionFields.some(isVisible)),
    canSeePrices: {
      sale: getPms('stock_product_list', 'viewsaleprice'),
      purchase: getPms('stock_product_list', 'viewpurchaseprice'),
    },
    resetOpeningStock: () => openingStock.resetRows(form.is_serial_number === (storedSerialSetting || 0)),
  }
}
