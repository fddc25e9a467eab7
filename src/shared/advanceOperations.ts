// Money that counterparties have paid the company in advance, or the company them: what may be done with it. The
// service reads this table too.

/** What money is held in advance for: the items of the ledgers 'prereceivable' and 'prepayable'. */
export const advanceTypes = { loan: 1, deposit: 3, goods: 5 } as const
export type AdvanceType = (typeof advanceTypes)[keyof typeof advanceTypes]

/** Received from a counterparty, or paid to it. */
export type AdvanceSide = 'prereceivable' | 'prepayable'

export interface AdvanceOperation {
  side: AdvanceSide
  /** More is held afterwards; some of it goes back; or it is used up as income or expense. */
  group: 'add' | 'refund' | 'consume'
  type: AdvanceType
  title: string
  /** What menus call it, where two operations share a title. */
  label?: string
}

const { goods, loan, deposit } = advanceTypes
const received = (group: AdvanceOperation['group'], type: AdvanceType, title: string, label?: string) => ({
  side: 'prereceivable' as const,
  group,
  type,
  title,
  label,
})
const paid = (...operation: Parameters<typeof received>) => ({
  ...received(...operation),
  side: 'prepayable' as const,
})

/** The operations by `add_type`. */
export const advanceOperations = {
  pre_receive: received('add', goods, '预收货款'),
  borrow: received('add', loan, '借入'),
  receive_deposit: received('add', deposit, '收押金'),
  refund_pre_receive: received('refund', goods, '预收货款退回'),
  pay_loan: received('refund', loan, '偿还借款'),
  return_deposit: received('refund', deposit, '退还押金'),
  refund_pre_receive_consume: received('consume', goods, '预收货款消费'),
  pay_loan_consume: received('consume', loan, '借款消费'),
  return_deposit_consume: received('consume', deposit, '押金消费', '已收押金消费'),

  pre_pay: paid('add', goods, '预付货款'),
  lend: paid('add', loan, '借出'),
  pay_deposit: paid('add', deposit, '付押金'),
  refund_pre_pay: paid('refund', goods, '预付货款退回'),
  receive_loan: paid('refund', loan, '收回借款'),
  retrieve_deposit: paid('refund', deposit, '收回押金'),
  refund_pre_pay_consume: paid('consume', goods, '预付货款消费'),
  receive_loan_consume: paid('consume', loan, '借款消费', '借出款消费'),
  retrieve_deposit_consume: paid('consume', deposit, '押金消费', '已付押金消费'),
} satisfies Record<string, AdvanceOperation>
export type AddType = keyof typeof advanceOperations

/** The operation behind a code, if it is one of that side. */
export function advanceOperation(add_type: string, side: AdvanceSide): AdvanceOperation | undefined {
  const found = Object.hasOwn(advanceOperations, add_type)
    ? advanceOperations[add_type as AddType]
    : undefined
  return found?.side === side ? found : undefined
}

/** The code of the operation that uses up money of a type. */
export const consuming = (side: AdvanceSide, type: number): AddType =>
  (Object.keys(advanceOperations) as AddType[]).find((code) => {
    const operation = advanceOperations[code]
    return operation.side === side && operation.group === 'consume' && operation.type === type
  })!
