/** Type of an investment (`category_id`). It isn't the id of a category. */
export const investmentTypes = { investment: 1, withdrawal: 2 } as const
