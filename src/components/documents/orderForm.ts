import type { DocumentType } from '@/shared/documents'
import { getPms } from '@/common/session'
import { replacePage } from '@/shell/pages'
import type { SaveOptions } from '../save/useSave'
import { emptyHead } from './documentHead'
import { type TradeSide, canSeeAmounts } from './tradeSides'
import { type LinePricing, calculateFormTotals } from './formLines'
import type { GoodsLine } from '../lines/mergeLines'

// Shared by the forms for one order and for several orders at once.

/** Returns the empty fields of an order form, without its lines: the fields of `emptyHead()`, carriage and discount. */
export const emptyOrderForm = () => ({
  ...emptyHead(),
  carriage: 0 as number | string,
  discount_amount: 0 as number | string,
})
export type OrderForm = ReturnType<typeof emptyOrderForm>

/**
 * Converts the fields of an order form to request fields, without its lines.
 * - `pricing`: names of the line fields for price and tax rate. A `FormSide` contains them.
 * - `lines`: the goods. They limit the discount, which can't exceed the price of the order.
 */
export function orderRequestFields(pricing: LinePricing, form: OrderForm, lines: GoodsLine[]) {
  // These three fields aren't part of an order.
  const { have_payee_project, to_warehouse_id, to_warehouse_name, ...head } = form
  return {
    ...head,
    channel_source_id: form.channel_source_id || 0,
    carriage: Number(form.carriage) || 0,
    discount_amount: calculateFormTotals(pricing, lines, form).discount,
  }
}

/**
 * Returns whether the user can see the amounts of an order (`canSeeAmounts`) and open its payment page (`canPay`).
 * - `op_type`: 1 sale or purchase, 2 return.
 */
export const orderPermissions = (side: TradeSide, op_type: DocumentType) => ({
  canSeeAmounts: canSeeAmounts(side, op_type),
  canPay: getPms(side.kinds[op_type].module, 'payment') === 1,
})

/**
 * Returns options for `save.run()` that open the payment page of the saved order.
 * - `op_type`: 1 sale or purchase, 2 return.
 */
export const openPaymentAfterSave = (
  { pages, idField }: Pick<TradeSide, 'pages' | 'idField'>,
  op_type: DocumentType,
) =>
  ({
    messageMs: 1000,
    delayMs: 1000,
    afterSave: (reply) => replacePage(pages.finance, { [idField]: reply.id, op_type }),
  }) satisfies Partial<SaveOptions>
