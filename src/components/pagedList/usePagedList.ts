import { reactive } from 'vue'
import type { Flag } from '@/shared/flagNames'
import { onFlag } from '@/common/flags'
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
import { noteRows } from '../record/revisions'

/** What the foot of a list tells: not asked yet, more to come, asking, the end of the rows, no row at all, no answer. */
export type ListState = 'idle' | 'more' | 'loading' | 'noMore' | 'nodata' | 'failed'

/** Whom a list asks; functions where tabs ask different actions. */
interface Source<
  Address extends string = string,
  Action extends string = string,
  Rows extends string = string,
> {
  service: Address | (() => Address)
  action: ActionName<Address, Action> | (() => ActionName<Address, Action>)
  /** The reply's field that holds the rows. */
  rows: ReplyFieldName<Address, Action, Rows> | (() => ReplyFieldName<Address, Action, Rows>)
}

export interface ListOptions<Row = any, Told = any> {
  /** The question: computed when page 1 is asked for; further pages ask the same. Undefined fields are left out. */
  fields?: () => Fields
  /** What further pages ask in place of some of these fields. */
  further?: () => Fields
  /** Rows per page. Infinity: an action that answers with every row at once. */
  size?: number
  /** Asks at once when the page opens. */
  immediate?: boolean
  /** Reloads when the page is shown again after one of these flags was raised. */
  flags?: Flag | Flag[]
  /** Leaves the stored flags for the pages below. */
  keepFlags?: boolean
  /** Reloads whenever the page is shown again. */
  everyShow?: boolean
  /** Pulling down reloads. */
  pullDown?: boolean
  /** Blocks the screen on the first load and on those that `load()` asks to. */
  overlay?: boolean
  /** Empties the rows before it reloads for a flag, not when the reply is there. */
  empties?: boolean
  /** What a refused first page does to the rows, the foot and the user. */
  refused?: { rows?: 'keep' | 'clear'; state?: ListState | 'keep'; toast?: boolean }
  failed?: CallOptions['failed']
  /**
   * Keeps the rows of the first page under this storage key and shows them at once the next time. A function, where some
   * questions aren't the one that the list opens with.
   */
  cache?: string | (() => string | undefined)
  /** Hides rows that the service cannot leave out; the list then asks on until the screen is full. */
  shows?: (row: Row) => boolean
  /** Called with the first page that a question brings, for totals and titles. */
  loaded?: (reply: Told) => void
  /** Called with every page, for totals that come page by page. */
  paged?: (reply: Told, page: number) => void
}

export interface List<Row = any, Told = any> {
  rows: Row[]
  /** The rows that the service counts, on all pages. */
  count: number
  state: ListState
  /** Why the last question was refused. */
  trouble?: string
  /** The reply to page 1, with the totals. */
  first?: Told
  load: (how?: { overlay?: boolean; pages?: number; empties?: boolean }) => Promise<void>
  reload: () => Promise<void>
  more: () => Promise<void>
  retry: () => Promise<void>
}

const value = <T>(option: T | (() => T)) => (typeof option === 'function' ? (option as () => T)() : option)

/** A list that asks for one page at a time, always the same question, and drops replies to an older one. */
export function usePagedList<Address extends string, Action extends string, Rows extends string>(
  options: Source<Address, Action, Rows> &
    ListOptions<RowOf<Address, Action, Rows>, SuccessReply<ReplyOf<Address, Action>>>,
): List<RowOf<Address, Action, Rows>, SuccessReply<ReplyOf<Address, Action>>>
export function usePagedList(options: Source & ListOptions): List {
  const { size = ComonPageSize, refused = {}, shows = () => true } = options
  const shownOn = usePage()
  const cache = value(options.cache)
  const kept = cache && storage.get<unknown[]>(cache)
  const cached = Array.isArray(kept) ? kept.filter(shows) : []
  interface Question {
    service: string
    action: string
    rows: string
    fields: Fields
    /** The last page that has arrived. The first `pages` show together, once they are there. */
    page: number
    pages: number
    /** The rows of that page, as they came. */
    came?: string[]
    /** Set while all are asked for once more, since others have added or deleted rows: the ids of those in sight. */
    again?: Set<unknown>
    cache?: string
  }
  let question: Question | undefined
  /** The question that the rows answer. */
  let answered: typeof question
  let gathered: unknown[] = []
  /** The rows that a question has taken off the screen; they come back when it brings none. */
  let hidden: unknown[] | undefined

  const list: List = reactive({
    rows: cached,
    count: 0,
    state: 'idle',
    load,
    reload,
    more,
    retry,
  })

  /** False while the rows wait for those of the next page. `page` is the last one that the reply holds. */
  function apply(reply: Reply, mine: Question, page: number) {
    const { rows, pages, page: before } = mine
    mine.page = page
    const fresh = ((reply[rows] || []) as Fields[]).filter(shows)
    mine.came = fresh.map((row) => JSON.stringify(row))
    noteRows(shownOn, fresh, reload)
    if (!before) {
      list.first = reply
      list.count = countOf(reply) || fresh.length
      if (!mine.again) options.loaded?.(reply)
    }
    options.paged?.(reply, before + 1)
    if (before >= pages) list.rows.push(...fresh)
    else {
      gathered = before ? [...gathered, ...fresh] : fresh
      if (page < pages && after(page) === 'more') return false
      // What others have added at the top waits for a reload: it would push away what the user reads.
      const start = mine.again ? gathered.findIndex((row) => mine.again!.has((row as Fields).id)) : 0
      list.rows = gathered.slice(Math.max(0, start))
      hidden = undefined
    }
    mine.again = undefined
    list.state = after(page)
    return true
  }
  const countOf = ({ RecordCount, recordCount = RecordCount }: Reply) => Number(recordCount) || 0
  /** Whether others have added or deleted rows since page 1, so that those of the pages before are others, too. */
  function hasMoved(reply: Reply, { rows, came }: Question, page: number) {
    const count = countOf(reply)
    const [first] = reply[rows] || []
    if (first?.id && came?.includes(JSON.stringify(first))) return true // as many have come as gone
    // Rows without ids may be alike, but no whole page: the service knows none.
    if (first && !first.id && `${came}` === `${reply[rows].map((row: Fields) => JSON.stringify(row))}`)
      return true
    // Some services count with the first page alone: what can't be the number of all says nothing.
    return count !== list.count && (count > (page - 1) * size || !first)
  }
  /** How many pages a service has sent at once. Where it sends fewer rows than it was asked for, whole pages of them count. */
  function pagesIn(reply: Reply, { rows }: Question) {
    const came: unknown[] = reply[rows] || []
    if (came.length < countOf(reply)) came.splice(Math.max(1, Math.floor(came.length / size)) * size)
    return Math.ceil(came.length / size) || 1
  }
  const after = (page: number): ListState =>
    !list.count ? 'nodata' : page < list.count / size ? 'more' : 'noMore'

  function empty() {
    list.rows = []
    hidden = answered = undefined
  }

  /** Asks for one page, or for the first `several` at once. */
  async function request(page: number, overlay: boolean, several = 1): Promise<void> {
    const mine = question!
    list.state = 'loading'
    let message: string | undefined
    const reply = await callService(
      mine.service,
      mine.action,
      {
        ...mine.fields,
        ...(page > 1 && options.further?.()),
        ...(size < Infinity && { pageSize: size * several, pageIndex: page }),
      },
      { overlay, failed: options.failed, refused: (refusal) => (message = refusal.ReturnMessage ?? '') },
    )
    if (mine !== question) return
    if (message !== undefined && several > 1) return request(1, false) // so many at once may be too many for a service
    list.trouble = message
    if (reply) {
      if (page > 1 && !mine.again && hasMoved(reply, mine, page)) {
        const pages = Math.max(page, mine.pages)
        const inSight = mine === answered ? list.rows.map(({ id }) => id) : []
        question = { ...mine, page: 0, pages, again: new Set(inSight) }
        return request(1, false, pages)
      }
      if (page === 1 && several === 1 && mine.cache) storage.set(mine.cache, reply[mine.rows])
      const sent = several > 1 ? pagesIn(reply, mine) : page
      if (!apply(reply, mine, sent)) return request(sent + 1, false)
      answered = mine
      return
    }
    if (message !== undefined && refused.toast !== false) toast(message)
    if (message !== undefined && refused.rows === 'clear') {
      empty()
      list.count = 0
      list.first = undefined
      if (mine.cache) storage.set(mine.cache, '')
    }
    if (hidden) list.rows = hidden
    hidden = undefined
    let state = message === undefined ? 'failed' : (refused.state ?? 'noMore')
    if (state === 'keep') {
      // The list goes on from the rows that stay; a further page is only asked for again by a tap.
      state = !answered ? 'noMore' : mine === answered || mine.again ? 'failed' : after(answered.page)
      question = answered ?? question
    } else if ((page > 1 || mine.again) && refused.rows !== 'clear') state = 'failed' // there is more, whatever was refused
    list.state = state === 'nodata' && list.rows.length ? 'noMore' : state
  }

  /** Asks for page 1 with the criteria of now. The rows stay until the reply is there, unless it `empties` them first. */
  function load({ overlay = false, pages = 1, empties = false } = {}) {
    const [service, action, rows] = [options.service, options.action, options.rows].map(value) as [
      string,
      string,
      string,
    ]
    const fields = { ...options.fields?.() }
    question = { service, action, rows, fields, page: 0, pages, cache: value(options.cache) }
    if (empties && list.rows.length) {
      hidden = list.rows
      list.rows = []
    }
    return request(1, overlay)
  }

  /** Asks anew for what is there, so that whoever comes back finds the list where it was; within reason. */
  function reload() {
    return load({ pages: Math.min(answered?.page ?? 1, 10), empties: options.empties })
  }

  /** Asks for the next page, when there is one and no question is open. */
  async function more() {
    if (question?.page && list.state === 'more') await request(question.page + 1, false)
  }

  /** Asks again for the page that brought no answer. */
  function retry() {
    return request((question?.page ?? 0) + 1, false)
  }

  if (options.immediate !== false) void load({ overlay: options.overlay !== false && !cached.length })
  if (options.flags) onFlag(options.flags, reload, { keep: options.keepFlags })
  if (options.everyShow) {
    let again = false
    onShow(() => {
      if (again) void reload()
      again = true
    })
  }
  if (options.pullDown) onPullDown(() => load())
  return list
}
