/** Type of a sales or purchase document (`op_type`). An `order` is a sale or a purchase. */
export const documentTypes = { order: 1, return: 2 } as const
export type DocumentType = (typeof documentTypes)[keyof typeof documentTypes]

/** Whether a sales or purchase document is a return. */
export const isReturn = ({ op_type }: { op_type: number }) => op_type === documentTypes.return

/** Type of a contract (`contract_type`). */
export const contractTypes = { sales: 1, purchase: 2 } as const
export type ContractType = (typeof contractTypes)[keyof typeof contractTypes]

/**
 * Status of a sales or purchase document (`order_status`). A tentative document can still change; a closed one is completed,
 * with its goods and money booked.
 */
export const orderStatuses = { quotation: 0, tentative: 1, closed: 2 } as const

/** Whether the amount of a contract is calculated from its lines, or entered (`contract_amount_type`). */
export const contractAmountTypes = { calculated: 1, entered: 2 } as const

/** Whether a contract is saved as a draft or submitted for approval (`status` in the request). */
export const contractSaveStatuses = { draft: 0, submitted: 1 } as const

/** How far a contract has been delivered (`deliver_status`). */
export const deliveryStatuses = {
  tentative: 1,
  inApproval: 11,
  notStarted: 2,
  partial: 3,
  done: 4,
} as const

/** Whether the prices of a contract or purchase were sent to the counterparty, and changed since (`quote_status`). */
export const quoteStatuses = { sent: 1, changed: 2 } as const

/** Sales or purchases, in requests that serve both (`data_type`). */
export const tradeSideCodes = { sales: 1, purchase: 2 } as const
export type TradeSideCode = (typeof tradeSideCodes)[keyof typeof tradeSideCodes]

/** Where to look for the employee who last served a counterparty (`order_type`). */
export const lastEmployeeSources = { sales: 1, purchase: 2, all: 11 } as const
export type LastEmployeeSource = (typeof lastEmployeeSources)[keyof typeof lastEmployeeSources]
