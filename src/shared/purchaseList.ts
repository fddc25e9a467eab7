/** Whether the goods of a line in the purchase list were bought (`status`). `all` is for requests. */
export const purchaseLineStatuses = { toBuy: 1, bought: 2, all: 99 } as const

/** What has bought the goods of a line (`relation_type`): a purchase, or a contract with a supplier. */
export const purchaseSources = { purchase: 1, contract: 2 } as const
