import { reactive } from 'vue'
import type { Flag } from '@/shared/flagNames'
import { onReloadFlag } from '@/common/flags'
import type { ActionName, ReplyFieldName, ReplyOf, RowOf } from '@/common/replies'
import {
  type SuccessReply,
  type CallOptions,
  type Fields,
  type Reply,
  callService,
} from '@/common/serviceClient'
import { ComonPageSize } from '@/shared/services'
import { toast } from '@/shell/messages'
import { onPullDown, onShow, usePage } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { trackRows } from '../record/revisions'

/** `idle`: nothing requested yet. `more`: there are further pages. `noMore`: all rows are loaded. `nodata`: no rows at all. */
export type ListState = 'idle' | 'more' | 'loading' | 'noMore' | 'nodata' | 'failed'

/** The action that returns the rows. Functions are for pages whose tabs use different actions. */
interface Source<
  Address extends string = string,
  Action extends string = string,
  Rows extends string = string,
> {
  service: Address | (() => Address)
  action: ActionName<Address, Action> | (() => ActionName<Address, Action>)
  /** The reply's field that contains the rows. */
  rows: ReplyFieldName<Address, Action, Rows> | (() => ReplyFieldName<Address, Action, Rows>)
}

export interface ListOptions<Row = any, PageReply = any> {
  /** Returns the request fields, without those of paging. Called for page 1; further pages send the same fields. */
  fields?: () => Fields
  /** Returns request fields that further pages add or send with other values. */
  nextPageFields?: () => Fields
  /** Rows per page, by default `ComonPageSize`. Infinity: the action returns all rows at once. */
  size?: number
  /** Whether the list loads when the page opens, which is the default. */
  immediate?: boolean
  /** Reload flags: the list reloads when the page is shown after one of them was raised. */
  flags?: Flag | Flag[]
  /** Leaves the flags raised for the pages below. */
  keepFlags?: boolean
  /** Reloads whenever the page is shown again. */
  reloadOnShow?: boolean
  /** Loads page 1 again when the user pulls the page down. */
  reloadOnPullDown?: boolean
  /** Shows the loading overlay for the first load, which is the default if there are no cached rows. */
  overlay?: boolean
  /** Removes the rows at the beginning of a reload. By default they stay until the reply arrives. */
  clearFirst?: boolean
  /**
   * What happens if the service refuses page 1. By default the rows stay, the list ends (`noMore`), and a toast shows the
   * message.
   */
  refused?: { rows?: 'keep' | 'clear'; state?: ListState | 'keep'; toast?: boolean }
  failed?: CallOptions['failed']
  /**
   * Storage key for the rows of page 1, which are shown at once when the page opens the next time. A function returns
   * undefined while the list is filtered, so that these rows aren't cached.
   */
  cacheKey?: string | (() => string | undefined)
  /** Hides rows that the service can't filter out. */
  isVisible?: (row: Row) => boolean
  /** Called with the reply to page 1, which contains totals and titles. */
  onFirstPage?: (reply: PageReply) => void
  /** Called with the reply to every page, for totals that arrive page by page. */
  onEachPage?: (reply: PageReply, page: number) => void
}

export interface List<Row = any, PageReply = any> {
  rows: Row[]
  /** Number of rows on all pages, as the service counts them. */
  count: number
  state: ListState
  /** Message of the service if it refused the last request. */
  refusalMessage?: string
  /** Reply to page 1, which also contains the totals. */
  firstReply?: PageReply
  /**
   * Loads the list from page 1 with the current request fields. Call it after the user has changed a filter.
   * - `overlay`: false leaves the page usable meanwhile, for a load that the user hasn't asked for.
   * - `pages`: how many pages to load.
   */
  load: (options?: { overlay?: boolean; pages?: number; clearFirst?: boolean }) => Promise<void>
  /** Loads as many pages as are shown, so that the user stays at the same place. */
  reload: () => Promise<void>
  /** Loads the next page, if there is one and no request is under way. */
  loadMore: () => Promise<void>
  /** Repeats the request that has failed. */
  retry: () => Promise<void>
}

const resolveOption = <T>(option: T | (() => T)) =>
  typeof option === 'function' ? (option as () => T)() : option

/**
 * Loads a list page by page from an action of a service. Returns a reactive object for `<PagedList>`. A reply that arrives
 * after a newer `load` is ignored.
 */
export function usePagedList<Address extends string, Action extends string, Rows extends string>(
  options: Source<Address, Action, Rows> &
    ListOptions<RowOf<Address, Action, Rows>, SuccessReply<ReplyOf<Address, Action>>>,
): List<RowOf<Address, Action, Rows>, SuccessReply<ReplyOf<Address, Action>>>
export function usePagedList(options: Source & ListOptions): List {
  const { size = ComonPageSize, refused = {}, isVisible = () => true } = options
  const listPage = usePage()
  const initialCacheKey = resolveOption(options.cacheKey)
  const stored = initialCacheKey && storage.get<unknown[]>(initialCacheKey)
  const cached = Array.isArray(stored) ? stored.filter(isVisible) : []
  interface Query {
    service: string
    action: string
    /** The reply's field that contains the rows. */
    rowsField: string
    fields: Fields
    /** The last page that has arrived, 0 at first. */
    lastPage: number
    /** Number of pages that are shown together, once all of them have arrived. */
    pages: number
    /** The rows of the last page as JSON. */
    lastRows?: string[]
    /**
     * Set while all pages are loaded again because other users have added or deleted rows: the ids of the rows on the
     * screen.
     */
    shownIds?: Set<unknown>
    cacheKey?: string
  }
  let currentQuery: Query | undefined
  /** The query whose rows are shown. */
  let shownQuery: typeof currentQuery
  let collectedRows: unknown[] = []
  /** Rows removed by `clearFirst`. They come back if the load fails. */
  let removedRows: unknown[] | undefined

  const list: List = reactive({
    rows: cached,
    count: 0,
    state: 'idle',
    load,
    reload,
    loadMore,
    retry,
  })

  /** Shows the rows of a reply, whose last page is `page`. Returns false if the next page has to be loaded first. */
  function showRows(reply: Reply, query: Query, page: number) {
    const { rowsField, pages, lastPage: pageBefore } = query
    query.lastPage = page
    const newRows = ((reply[rowsField] || []) as Fields[]).filter(isVisible)
    query.lastRows = newRows.map((row) => JSON.stringify(row))
    trackRows(listPage, newRows, reload)
    if (!pageBefore) {
      list.firstReply = reply
      list.count = countOf(reply) || newRows.length
      if (!query.shownIds) options.onFirstPage?.(reply)
    }
    options.onEachPage?.(reply, pageBefore + 1)
    if (pageBefore >= pages) list.rows.push(...newRows)
    else {
      collectedRows = pageBefore ? [...collectedRows, ...newRows] : newRows
      const needsNextPage = page < pages && stateAfter(page) === 'more'
      if (needsNextPage) return false
      // Rows that others have added at the top wait for a reload: they would push away what the user reads.
      const firstShown = query.shownIds
        ? collectedRows.findIndex((row) => query.shownIds!.has((row as Fields).id))
        : 0
      list.rows = collectedRows.slice(Math.max(0, firstShown))
      removedRows = undefined
    }
    query.shownIds = undefined
    list.state = stateAfter(page)
    return true
  }
  const countOf = ({ RecordCount, recordCount = RecordCount }: Reply) => Number(recordCount) || 0
  /** Whether others have added or deleted rows since the previous page, so that rows would be missing or shown twice. */
  function hasShifted(reply: Reply, { rowsField, lastRows }: Query, page: number) {
    const newRows: Fields[] = reply[rowsField] || []
    const [first] = newRows
    const isFirstRepeated = first?.id && lastRows?.includes(JSON.stringify(first))
    if (isFirstRepeated) return true // as many were added as deleted
    // Single rows without ids may be alike, but a whole page that repeats comes from a service that doesn't know pages.
    const isPageRepeated =
      first && !first.id && `${lastRows}` === `${newRows.map((row) => JSON.stringify(row))}`
    if (isPageRepeated) return true
    // Some services count only with page 1. A count that can't be that of all rows is ignored.
    const count = countOf(reply)
    return count !== list.count && (count > (page - 1) * size || !first)
  }
  /** Removes the incomplete last page from a reply that has fewer rows than requested. Returns the number of its pages. */
  function cutToFullPages(reply: Reply, { rowsField }: Query) {
    const replyRows: unknown[] = reply[rowsField] || []
    if (replyRows.length < countOf(reply))
      replyRows.splice(Math.max(1, Math.floor(replyRows.length / size)) * size)
    return Math.ceil(replyRows.length / size) || 1
  }
  const stateAfter = (page: number): ListState =>
    !list.count ? 'nodata' : page < list.count / size ? 'more' : 'noMore'

  function clearRows() {
    list.rows = []
    removedRows = shownQuery = undefined
  }

  /** Requests one page, or the first `pageCount` pages at once, and shows the result. */
  async function request(page: number, { overlay = false, pageCount = 1 } = {}): Promise<void> {
    const query = currentQuery!
    list.state = 'loading'
    /** Undefined unless the service refuses. */
    let refusalMessage: string | undefined
    const reply = await callService(
      query.service,
      query.action,
      {
        ...query.fields,
        ...(page > 1 && options.nextPageFields?.()),
        ...(size < Infinity && { pageSize: size * pageCount, pageIndex: page }),
      },
      {
        overlay,
        failed: options.failed,
        refused: (refusal) => (refusalMessage = refusal.ReturnMessage ?? ''),
      },
    )
    const hasNewerQuery = query !== currentQuery
    if (hasNewerQuery) return
    if (refusalMessage !== undefined && pageCount > 1) return request(1) // the service may refuse such a large page
    list.refusalMessage = refusalMessage
    if (!reply) return showFailure(query, page, refusalMessage)

    // If others have added or deleted rows meanwhile, all pages are loaded again.
    if (page > 1 && !query.shownIds && hasShifted(reply, query, page)) {
      const pages = Math.max(page, query.pages)
      const shownIds = query === shownQuery ? list.rows.map(({ id }) => id) : []
      currentQuery = { ...query, lastPage: 0, pages, shownIds: new Set(shownIds) }
      return request(1, { pageCount: pages })
    }
    if (page === 1 && pageCount === 1 && query.cacheKey) storage.set(query.cacheKey, reply[query.rowsField])
    const lastPage = pageCount > 1 ? cutToFullPages(reply, query) : page
    const isComplete = showRows(reply, query, lastPage)
    if (!isComplete) return request(lastPage + 1)
    shownQuery = query
  }

  /** Shows the state after a request without a reply. `refusalMessage` is undefined if the service couldn't be reached. */
  function showFailure(query: Query, page: number, refusalMessage?: string) {
    const isRefused = refusalMessage !== undefined
    if (isRefused && refused.toast !== false) toast(refusalMessage)
    if (isRefused && refused.rows === 'clear') {
      clearRows()
      list.count = 0
      list.firstReply = undefined
      if (query.cacheKey) storage.set(query.cacheKey, '')
    }
    if (removedRows) list.rows = removedRows
    removedRows = undefined

    const isFurtherPage = page > 1 || !!query.shownIds
    const { state: stateAfterRefusal = 'noMore' } = refused
    let state: ListState
    if (!isRefused) state = 'failed'
    else if (stateAfterRefusal === 'keep') {
      state = stateOfKeptRows(query)
      currentQuery = shownQuery ?? currentQuery // the list continues from the rows that stay
    } else if (isFurtherPage && refused.rows !== 'clear')
      state = 'failed' // so that the user can retry
    else state = stateAfterRefusal
    list.state = state === 'nodata' && list.rows.length ? 'noMore' : state
  }
  function stateOfKeptRows(refusedQuery: Query): ListState {
    if (!shownQuery) return 'noMore'
    // A further page is requested again only by a tap.
    const isFurtherPage = refusedQuery === shownQuery || refusedQuery.shownIds
    return isFurtherPage ? 'failed' : stateAfter(shownQuery.lastPage)
  }

  function load({ overlay = true, pages = 1, clearFirst = false } = {}) {
    currentQuery = {
      service: resolveOption(options.service),
      action: resolveOption(options.action),
      rowsField: resolveOption(options.rows),
      fields: { ...options.fields?.() },
      lastPage: 0,
      pages,
      cacheKey: resolveOption(options.cacheKey),
    }
    if (clearFirst && list.rows.length) {
      removedRows = list.rows
      list.rows = []
    }
    return request(1, { overlay })
  }

  /** Loads at most 10 pages. */
  function reload() {
    const pages = Math.min(shownQuery?.lastPage ?? 1, 10)
    return load({ overlay: false, pages, clearFirst: options.clearFirst })
  }

  async function loadMore() {
    if (currentQuery?.lastPage && list.state === 'more') await request(currentQuery.lastPage + 1)
  }

  function retry() {
    return request((currentQuery?.lastPage ?? 0) + 1)
  }

  if (options.immediate !== false) void load({ overlay: options.overlay !== false && !cached.length })
  if (options.flags) onReloadFlag(options.flags, reload, { keepFlags: options.keepFlags })
  if (options.reloadOnShow) {
    let isShownAgain = false
    onShow(() => {
      if (isShownAgain) void reload()
      isShownAgain = true
    })
  }
  if (options.reloadOnPullDown) onPullDown(() => load({ overlay: false }))
  return list
}
