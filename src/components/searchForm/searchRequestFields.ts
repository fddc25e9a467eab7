import type { Fields } from '@/common/serviceClient'
import type { Query } from '@/shell/pages'

/**
 * Converts the query of a page with search results to request fields: keyword, dates, and the ids named in `idFields`, such
 * as 'project_id'. Leaves out empty texts, and ids of 0 or less.
 */
export const searchRequestFields = (query: Query, ...idFields: string[]): Fields => ({
  keyword: query.selectKey || undefined,
  start_time: query.start_time || undefined,
  end_time: query.end_time || undefined,
  ...Object.fromEntries(idFields.filter((id) => Number(query[id]) > 0).map((id) => [id, query[id]])),
})
