import { getPms } from '@/common/session'
import { replacePage } from '@/shell/pages'
import type { SaveOptions } from '../save/useSave'
import { emptyHead } from './documentHead'
import { type DocumentTwin, type OpType, seesMoney } from './documentSides'
import { type Named, sumsOf } from './formLines'
import type { GoodsLine } from '../lines/mergeLines'

// What forms of orders have in common, whoever they are with.

/** The head of an order, with what is counted besides its goods. */
export const emptyOrder = () => ({
  ...emptyHead(),
  carriage: 0 as number | string,
  discount_amount: 0 as number | string,
})
export type Order = ReturnType<typeof emptyOrder>

/** The head as it is saved. */
export function orderFields(side: Named, form: Order, rows: GoodsLine[]) {
  const { have_payee_project, to_warehouse_id, to_warehouse_name, ...head } = form
  return {
    ...head,
    channel_source_id: form.channel_source_id || 0,
    carriage: Number(form.carriage) || 0,
    discount_amount: sumsOf(side, rows, form).discount,
  }
}

/** What the user may see and do on the form. */
export const orderRights = (twin: DocumentTwin, op_type: OpType) => ({
  seeMoney: seesMoney(twin, op_type),
  pay: getPms(twin.kinds[op_type].module, 'payment') === 1,
})

/** Goes on from a save to what is paid of the order: `save.run(thenPay(side, op_type))`. */
export const thenPay = ({ pages, id }: Pick<DocumentTwin, 'pages' | 'id'>, op_type: OpType) =>
  ({
    doneMs: 1000,
    delay: 1000,
    then: (reply) => replacePage(pages.finance, { [id]: reply.id, op_type }),
  }) satisfies Partial<SaveOptions>
