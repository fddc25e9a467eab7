// Advances: money that counterparties have paid to the company in advance, or the company to them. The app and the service
// use this table of the operations on advances.

/** Type of an advance (`advance_type`). It is the item of the ledgers 'prereceivable' and 'prepayable'. */
export const advanceTypes = { loan: 1, deposit: 3, goods: 5 } as const
export type AdvanceType = (typeof advanceTypes)[keyof typeof advanceTypes]
/** Advances received or paid (`op_type` in requests for balances, `show_other` in the query of the account picker). */
export const advanceSideCodes = { received: 1, paid: 2 } as const
export type AdvanceSideCode = (typeof advanceSideCodes)[keyof typeof advanceSideCodes]

/** Which sections of the page with all operations on advances are open at first (`comeType` in its query). */
export const advanceSections = { paid: 2, all: 3 } as const

/** Advances received from counterparties (`prereceivable`) or paid to them (`prepayable`). */
export type AdvanceSide = 'prereceivable' | 'prepayable'

export interface AdvanceOperation {
  side: AdvanceSide
  /** Increases the advance, refunds part of it, or consumes it as income or expense. */
  group: 'add' | 'refund' | 'consume'
  type: AdvanceType
  title: string
  /** Label in menus, for operations with the same title as another. */
  label?: string
}

const { goods, loan, deposit } = advanceTypes
const receivedAdvance = (
  group: AdvanceOperation['group'],
  type: AdvanceType,
  title: string,
  label?: string,
) => ({
  side: 'prereceivable' as const,
  group,
  type,
  title,
  label,
})
const paidAdvance = (...operation: Parameters<typeof receivedAdvance>) => ({
  ...receivedAdvance(...operation),
  side: 'prepayable' as const,
})

/** The operations by their code (`add_type`). */
export const advanceOperations = {
  pre_receive: receivedAdvance('add', goods, '预收货款'),
  borrow: receivedAdvance('add', loan, '借入'),
  receive_deposit: receivedAdvance('add', deposit, '收押金'),
  refund_pre_receive: receivedAdvance('refund', goods, '预收货款退回'),
  pay_loan: receivedAdvance('refund', loan, '偿还借款'),
  return_deposit: receivedAdvance('refund', deposit, '退还押金'),
  refund_pre_receive_consume: receivedAdvance('consume', goods, '预收货款消费'),
  pay_loan_consume: receivedAdvance('consume', loan, '借款消费'),
  return_deposit_consume: receivedAdvance('consume', deposit, '押金消费', '已收押金消费'),

  pre_pay: paidAdvance('add', goods, '预付货款'),
  lend: paidAdvance('add', loan, '借出'),
  pay_deposit: paidAdvance('add', deposit, '付押金'),
  refund_pre_pay: paidAdvance('refund', goods, '预付货款退回'),
  receive_loan: paidAdvance('refund', loan, '收回借款'),
  retrieve_deposit: paidAdvance('refund', deposit, '收回押金'),
  refund_pre_pay_consume: paidAdvance('consume', goods, '预付货款消费'),
  receive_loan_consume: paidAdvance('consume', loan, '借款消费', '借出款消费'),
  retrieve_deposit_consume: paidAdvance('consume', deposit, '押金消费', '已付押金消费'),
} satisfies Record<string, AdvanceOperation>
export type AddType = keyof typeof advanceOperations

/**
 * Returns the operation on advances with the code `add_type`, such as 'pre_pay'. Returns undefined if `side` has no such
 * operation. `side` is 'prereceivable' for advances received, and 'prepayable' for advances paid.
 */
export function findAdvanceOperation(add_type: string, side: AdvanceSide): AdvanceOperation | undefined {
  const found = Object.hasOwn(advanceOperations, add_type)
    ? advanceOperations[add_type as AddType]
    : undefined
  return found?.side === side ? found : undefined
}

/**
 * Returns the code of the operation that uses up an advance as income or expense, such as 'pay_loan_consume'. `type` is the
 * type of the advance, from `advanceTypes`.
 */
export const consumeOperationCode = (side: AdvanceSide, type: number): AddType =>
  (Object.keys(advanceOperations) as AddType[]).find((code) => {
    const operation = advanceOperations[code]
    return operation.side === side && operation.group === 'consume' && operation.type === type
  })!
