import { computed, reactive, ref } from 'vue'
import { joinAttachments, splitAttachments, unfinishedUpload } from '@/shared/attachments'
import { callService } from '@/common/serviceClient'
import { StockServiceUrl, UserServiceUrl } from '@/shared/services'
import { getPms } from '@/common/session'
import { useAttributeForm } from '@/components/attributeForm/useAttributeForm'
import type { GoodsLine } from '@/components/lines/mergeLines'
import { useLines } from '@/components/lines/useLines'
import { useRecord } from '@/components/record/useRecord'
import { useSave } from '@/components/save/useSave'
import { useResultFields, usePage } from '@/shell/pages'
import {
  type BookSwitches,
  further,
  isRequired,
  isShown,
  newProduct,
  productChecks,
  switchChecks,
  type Switched,
} from './productRecord'
import { type ProductSide, viceUnits } from './productSides'
import { useOpeningStock } from './useOpeningStock'

/** A part of an assembled product, as its form sends it. */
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

/** What the forms of goods, services and assembled products have in common. */
export function useProductForm(side: ProductSide) {
  const page = usePage()
  const productId = Number(page.query.productId) || 0
  page.title = side.titles[productId ? 1 : 0]!

  const form = reactive(newProduct())
  const picked = useResultFields<
    Record<string, string | number> & Record<'category_name' | 'unit', string | number>
  >({
    category_id: '',
    category_name: '',
    unit: '',
    is_multi_unit: 0,
    ...Object.fromEntries(viceUnits.map((name) => [name, ''])),
    payee_id: 0,
    payee_name: '',
    employee_id: 0,
    employee_name: '',
  })
  const product = computed<Record<string, string | number>>(() => ({
    ...form,
    ...picked,
    technical_erector_id: picked.employee_id!,
    technical_erector_name: picked.employee_name!,
  }))

  const attached = ref(splitAttachments())
  const custom = useAttributeForm({ channel_id: 8, data_id: productId })
  const parts = side.assembled ? useLines('group_goods_select_goods') : undefined

  /** Until the book has answered, none of the fields that it governs shows. Services show all. */
  const switches = ref<BookSwitches>({})
  const asked = ref(!side.stocked)
  if (side.stocked)
    void callService(UserServiceUrl, 'GetBookInfo', {}, { refused: 'silent', failed: 'silent' }).then(
      (reply) => {
        if (reply) switches.value = reply.BookInfo
        asked.value = true
      },
    )
  const shows = (name: Switched) => !side.stocked || isShown(switches.value, name)
  const needs = (name: string) => isRequired(switches.value, name)
  /** Whether the further fields are open. */
  const more = ref(false)

  let serialAtFirst: string | number = 0
  /** The price that the product has shown: of what is put together that may be what its parts cost. */
  let priceAtFirst: unknown
  const opening = useOpeningStock(productId, () => form.is_serial_number)

  const record = useRecord({
    service: StockServiceUrl,
    action: 'GetProductInfo',
    info: 'ProductInfo',
    exists: productId > 0,
    fields: () => ({ productId }),
    loaded(info: Record<string, any>) {
      const fields: Record<string, string | number>[] = [form, picked]
      for (const part of fields) for (const name of Object.keys(part)) part[name] = info[name] ?? ''
      picked.employee_id = info.technical_erector_id || 0
      picked.employee_name = info.technical_erector_name || ''
      serialAtFirst = info.is_serial_number
      priceAtFirst = info.purchase_price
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
      if (further.some(needs)) more.value = true
      return [
        ...productChecks(product.value),
        custom.check,
        ...(parts ? [[!parts.rows.length, '请添加产品'] as [boolean, string]] : []),
        ...(side.stocked ? switchChecks(product.value, switches.value) : []),
        () => unfinishedUpload(attached.value),
      ]
    },
    service: StockServiceUrl,
    action: side.action,
    fields: () => ({
      productId: productId || undefined,
      ...Object.fromEntries(side.sent.map((name) => [name, product.value[name]])),
      ...opening.fields(!side.assembled),
      ...(!side.stocked && { product_type: 5 }),
      ...joinAttachments(attached.value, { pictureIds: true }),
      ...custom.fields(),
      ...(parts && { product_data: parts.rows.map(toPart) }),
      // By this the service knows a price that nobody has changed: it goes on following the parts.
      ...(parts && productId && { shown_price: priceAtFirst }),
    }),
    flags: productId ? ['sync_goods', 'sync_goods_detail'] : ['sync_goods'],
    done: '成功',
  })

  return {
    form,
    picked,
    attached,
    custom,
    parts,
    opening,
    record,
    save,
    shows,
    needs,
    more,
    /** Which fields there are is not known yet. */
    waits: computed(() => !asked.value || !custom.asked),
    showsFurther: computed(() => further.some(shows)),
    sees: {
      sale: getPms('stock_product_list', 'viewsaleprice'),
      purchase: getPms('stock_product_list', 'viewpurchaseprice'),
    },
    switchSerial: () => opening.switched(form.is_serial_number === (serialAtFirst || 0)),
  }
}
