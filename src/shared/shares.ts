/** What a link shares (`share_type`). */
export const shareTypes = { income: 1, expense: 2, contract: 3, sales: 4, purchase: 5 } as const
export type ShareType = (typeof shareTypes)[keyof typeof shareTypes]
