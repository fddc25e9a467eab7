import { getPms } from '@/common/session'
import { replacePage } from '@/shell/pages'
import type { SaveOptions } from '../save/useSave'
import { emptyHead } from './documentHead'
import { type TradeSide, type OpType, canSeeAmounts } from './tradeSides'
import { type LinePricing, calculateFormTotals } from './formLines'
import type { GoodsLine } from '../lines/mergeLines'

// Shared by the forms for one order and for several orders at once.

/** Returns the empty head of an order, with carriage and discount. */
export const emptyOrderForm = () => ({
  ...emptyHead(),
  carriage: 0 as number | string,
  discount_amount: 0 as number | string,
})
export type OrderForm = ReturnType<typeof emptyOrderForm>

/** Returns the request fields for the head of an order. The discount is limited to what it can be deducted from. */
export function orderRequestFields(pricing: LinePricing, form: OrderForm, rows: GoodsLine[]) {
  const { have_payee_project, to_warehouse_id, to_warehouse_name, ...head } = form
  return {
    ...head,
    channel_source_id: form.channel_source_id || 0,
    carriage: Number(form.carriage) || 0,
    discount_amount: calculateFormTotals(pricing, rows, form).discount,
  }
}

/** Returns what the user can see and do in the form of an order. */
export const orderPermissions = (side: TradeSide, op_type: OpType) => ({
  canSeeAmounts: canSeeAmounts(side, op_type),
  canPay: getPms(side.kinds[op_type].module, 'payment') === 1,
})

/**
 * Returns save options that open the payment page of the order after the save: `save.run(openPaymentAfterSave(side,
 * op_type))`.
 */
export const openPaymentAfterSave = (
  { pages, idField }: Pick<TradeSide, 'pages' | 'idField'>,
  op_type: OpType,
) =>
  ({
    messageMs: 1000,
    delayMs: 1000,
    afterSave: (reply) => replacePage(pages.finance, { [idField]: reply.id, op_type }),
  }) satisfies Partial<SaveOptions>
