/** Status of a product (`status`). */
export const productStatuses = { onSale: 1, withdrawn: 2 } as const
export type ProductStatus = (typeof productStatuses)[keyof typeof productStatuses]

/** Status of a warehouse (`status`). Forms no longer offer stopped ones. */
export const warehouseStatuses = { inUse: 1, stopped: 2 } as const

/** Direction of other stock orders, which belong to no sale or purchase (`op_type`). */
export const stockOrderTypes = { inbound: 1, outbound: 2 } as const
export type StockOrderType = (typeof stockOrderTypes)[keyof typeof stockOrderTypes]

/** The orders whose goods a stock step receives or ships (`op_type` of stock steps). */
export const stockStepTypes = {
  sale: 1,
  saleReturn: 2,
  purchase: 3,
  purchaseReturn: 4,
  inbound: 5,
  outbound: 6,
} as const

/** Whether the piece with a serial number is in stock (`status`, in page queries `number_status`). */
export const serialStatuses = { inStock: 1, shipped: 2 } as const
export type SerialStatus = (typeof serialStatuses)[keyof typeof serialStatuses]

/** Whether parts are assembled into products, or products split into parts (`op_type`). */
export const assemblyTypes = { assemble: 1, split: 2 } as const
export type AssemblyType = (typeof assemblyTypes)[keyof typeof assemblyTypes]

/** Filter of products by their stock (`stock_state`). */
export const stockStates = { all: -1, inStock: 2, outOfStock: 3 } as const

/** Codes of everything that moves goods, as `flow` in the ledger `stock`. The app opens the source record by them. */
export const stockFlows = {
  opening: 1,
  purchase: 2,
  purchaseReturn: 3,
  sale: 4,
  saleReturn: 5,
  assembled: 6,
  split: 7,
  transferIn: 8,
  transferOut: 9,
  takeGain: 10,
  takeLoss: 11,
  inbound: 12,
  outbound: 13,
  taskIssue: 14,
  taskReturn: 15,
  taskProduct: 16,
  taskProductReturn: 17,
  byproduct: 18,
  outIssue: 19,
  outReturn: 20,
  outProduct: 21,
  outProductReturn: 22,
  quickIssue: 23,
  quickProduct: 24,
  packageUse: 25,
} as const
