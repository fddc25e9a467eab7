type Given = Record<string, string | undefined>

const above = (none: number, codes: Given) =>
  Object.entries(codes).filter(([, code]) => code && Number(code) > none)

/** The criteria of a search form that ask for something: texts that are not empty, ids above 0, states above -1. */
export const criteria = (texts: Given, ids: Given, states: Given) =>
  Object.fromEntries([
    ...Object.entries(texts).filter(([, text]) => text),
    ...above(0, ids),
    ...above(-1, states),
  ])

/** The options of a criterion of a search form, after the one that stands for all. */
export const orAll = (none: number, options: [number, string][] = []) =>
  [[none, '全部'] as const, ...options].map(([value, label]) => ({ value, label }))
