import type { Fields } from '@/common/serviceClient'
import type { Query } from '@/shell/pages'

/** What a list of results asks for: the terms in its query that are set, and of its ids those that name something. */
export const searchTerms = (query: Query, ...ids: string[]): Fields => ({
  keyword: query.selectKey || undefined,
  start_time: query.start_time || undefined,
  end_time: query.end_time || undefined,
  ...Object.fromEntries(ids.filter((id) => Number(query[id]) > 0).map((id) => [id, query[id]])),
})
