import { companyOptions } from '@/common/companyCache'
import { callService } from '@/common/serviceClient'
import { type ComeTypeCode, comeTypeOf, purposeFields } from '@/shared/comeTypes'
import { StockServiceUrl } from '@/shared/services'
import { isSettingOn } from '@/shared/settings'
import { confirm, toast, waitWithOverlay } from '@/shell/messages'
import { onShow } from '@/shell/pages'
import type { GoodsLine } from '../lines/mergeLines'
import type { FormLines } from '../lines/useFormLines'

type Prices = Pick<GoodsLine, 'sale_price' | 'sale_tax_rate'>
/** A product in the reply to `SelectProduct`, with the prices of the customer. */
type OfferedProduct = Prices & Pick<GoodsLine, 'id' | 'unit_list'>

/**
 * Returns the prices for the product and unit of a line, if they differ from those of the line. Undefined if the user has
 * entered the price of the line, or if there is no other one.
 */
export function findNewPrices(line: GoodsLine, products: OfferedProduct[]): Prices | undefined {
  if (line.has_entered_price) return
  const product = products.find(({ id }) => Number(id) === Number(line.id))
  const unit = product?.unit_list?.find(({ vice_unit }) => vice_unit === line.unit)
  // The price is empty if the user can't see it.
  if (!product || !unit || unit.sale_price === '') return
  const { sale_price, sale_tax_rate = product.sale_tax_rate } = unit
  const isSame =
    Number(sale_price) === Number(line.sale_price) &&
    Number(sale_tax_rate || 0) === Number(line.sale_tax_rate || 0)
  return isSame ? undefined : { sale_price, sale_tax_rate }
}

interface PriceOptions {
  /** Code of the form, as for the goods picker. */
  comeType: ComeTypeCode
  /** Whether the prices of all lines stay as they are, as in a return. */
  keepsPrices?: () => boolean
  /** What happens to lines of a stored document, whose prices may have been entered: the user is asked, or they stay. */
  storedLines?: 'ask' | 'keep'
}

const offersLastPrices = () => isSettingOn(companyOptions(), 'sale_get_last_price')

/**
 * Gives the lines of a sale the prices of the new customer when the user selects another one, and shows which prices have
 * changed. Prices that the user has entered stay. Does nothing if the company doesn't offer customers their last prices.
 * - Goods from the continuous scanner, which doesn't know the customer, get his prices, too.
 * - Returns a function `keepPricesOf(payee_id)`. Call it when a stored record is loaded into the form. Its prices then stay
 *   until the user selects another customer.
 */
export function useCustomerPrices(
  form: { payee_id: number | string; payee_name: string },
  lines: FormLines,
  { comeType, keepsPrices, storedLines = 'ask' }: PriceOptions,
) {
  let pricedFor = 0
  onShow(async () => {
    const payee_id = Number(form.payee_id)
    if (!(payee_id > 0)) return
    if (payee_id === pricedFor) return priceScannedLines(payee_id)
    const hasOwnPrices = offersLastPrices() && !keepsPrices?.()
    const products = hasOwnPrices && lines.rows.length ? await loadProducts(payee_id, lines.rows) : []
    const hasSelectedAnother = Number(form.payee_id) !== payee_id // while the request was under way
    if (!products || hasSelectedAnother) return
    pricedFor = payee_id

    const changes = lines.rows.flatMap((line) => {
      const prices = findNewPrices(line, products)
      return prices ? [{ line, prices }] : []
    })
    const isStored = ({ line }: { line: GoodsLine }) => !!line.gid
    const newLines = changes.filter((change) => !isStored(change))
    newLines.forEach(changePrices)
    if (newLines.length) toast(`已按“${form.payee_name}”更新${newLines.length}个产品的价格`, { ms: 3000 })

    const changedStoredLines = storedLines === 'ask' ? changes.filter(isStored) : []
    if (!changedStoredLines.length) return
    const question = `“${form.payee_name}”有${changedStoredLines.length}个产品的价格不同,是否更新？`
    const isWanted = await confirm(question, { yes: '更新价格', no: '保持原价' })
    if (isWanted && Number(form.payee_id) === payee_id) changedStoredLines.forEach(changePrices)
  })

  async function priceScannedLines(payee_id: number) {
    const scannedLines = lines.rows.filter(({ has_usual_price }) => has_usual_price)
    if (!scannedLines.length || !offersLastPrices()) return
    const products = await loadProducts(payee_id, scannedLines)
    if (!products || Number(form.payee_id) !== payee_id) return
    for (const line of scannedLines) {
      const index = lines.rows.indexOf(line)
      if (index >= 0) lines.change(index, { ...findNewPrices(line, products), has_usual_price: undefined })
    }
  }

  /** Returns the products of some lines with the prices of a customer. Undefined if the request failed. */
  async function loadProducts(payee_id: number, rows: GoodsLine[]): Promise<OfferedProduct[] | undefined> {
    const reply = await waitWithOverlay(
      callService(StockServiceUrl, 'SelectProduct', {
        pageIndex: 1,
        pageSize: 10_000,
        payee_id,
        product_ids: [...new Set(rows.map(({ id }) => id))].join(),
        ...purposeFields(comeTypeOf(comeType)),
      }),
    )
    return reply?.ProductList
  }
  function changePrices({ line, prices }: { line: GoodsLine; prices: Prices }) {
    const index = lines.rows.indexOf(line)
    if (index >= 0) lines.change(index, { ...prices, replaced_price: line.sale_price })
  }
  return (payee_id: unknown) => void (pricedFor = Number(payee_id))
}
