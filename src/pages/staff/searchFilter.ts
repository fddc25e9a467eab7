type QueryValues = Record<string, string | undefined>

const greaterThan = (limit: number, codes: QueryValues) =>
  Object.entries(codes).filter(([, code]) => code && Number(code) > limit)

/**
 * Converts values of a page's query to request fields for a search. Leaves out the values that mean "all":
 * - `texts`: ''.
 * - `ids`: 0 or less.
 * - `statuses`: less than 0.
 */
export const searchFilter = (texts: QueryValues, ids: QueryValues, statuses: QueryValues) =>
  Object.fromEntries([
    ...Object.entries(texts).filter(([, text]) => text),
    ...greaterThan(0, ids),
    ...greaterThan(-1, statuses),
  ])

/** Returns the options of a search field, after the option "全部", whose value is `allValue`. */
export const withAllOption = (allValue: number, options: [number, string][] = []) =>
  [[allValue, '全部'] as const, ...options].map(([value, label]) => ({ value, label }))
