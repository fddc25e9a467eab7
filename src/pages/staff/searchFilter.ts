type QueryValues = Record<string, string | undefined>

const greaterThan = (limit: number, codes: QueryValues) =>
  Object.entries(codes).filter(([, code]) => code && Number(code) > limit)

/**
 * Returns the request fields of a search from the values in a page's query. Leaves out values that mean "all":
 * - `texts`: empty ones.
 * - `ids`: 0 and below.
 * - `statuses`: below 0.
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
