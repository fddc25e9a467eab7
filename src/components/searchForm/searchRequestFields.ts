import type { Fields } from '@/common/serviceClient'
import type { Query } from '@/shell/pages'

/**
 * Converts the query of a page with search results into request fields: keyword, start and end date, and the given id
 * fields. Empty values and ids of 0 are omitted.
 */
export const searchRequestFields = (query: Query, ...ids: string[]): Fields => ({
  keyword: query.selectKey || undefined,
  start_time: query.start_time || undefined,
  end_time: query.end_time || undefined,
  ...Object.fromEntries(ids.filter((id) => Number(query[id]) > 0).map((id) => [id, query[id]])),
})
