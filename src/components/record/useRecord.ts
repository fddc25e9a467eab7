import { reactive, shallowRef } from 'vue'
import type { Flag } from '@/shared/flagNames'
import { onReloadFlag } from '@/common/flags'
import type { ActionName, ReplyFieldName, ReplyFieldOf, ReplyOf } from '@/common/replies'
import { type SuccessReply, type Fields, type Reply, callService } from '@/common/serviceClient'
import { toast } from '@/shell/messages'
import { deferResults, onShow, usePage } from '@/shell/pages'
import { trackRecord } from './revisions'

export interface RecordOptions<
  Address extends string = string,
  Action extends string = string,
  Part extends string = string,
  Exists extends boolean = boolean,
> {
  service: Address
  action: ActionName<Address, Action>
  /** Name of the reply's field with the record. Without it, the record is the whole reply. */
  info?: ReplyFieldName<Address, Action, Part>
  /** The request fields, computed before each load. */
  fields?: () => Fields
  /** False for the form of a new record: nothing is loaded. Leave it out on pages that only show a record. */
  exists?: Exists
  /**
   * Lets a form load a deleted record, e.g. to copy it. Other forms (with `exists`) refuse deleted records, unless the
   * page's query contains `reenter: 1`.
   */
  allowsDeleted?: boolean
  /** Reloads when the page is shown again after one of these flags was raised. */
  flags?: Flag | Flag[]
  /** Leaves the flags raised for the pages below. */
  keepFlags?: boolean
  /** Reloads whenever the page is shown again. */
  reloadOnShow?: boolean
  /** Blocks the screen while the record loads; 'first': only on the first load. Default true. */
  overlay?: boolean | 'first'
  /** Called after each load, before the page shows the record. A form fills itself here. */
  onLoaded?: (
    info: ReplyFieldOf<Address, Action, Part>,
    reply: SuccessReply<ReplyOf<Address, Action>>,
  ) => unknown
}

/** The reactive result of `useRecord`. */
export interface LoadedRecord<Info = any, RecordReply = any> {
  info: Info
  reply: RecordReply
  state: 'loading' | 'ready' | 'failed'
  /** Why the record could not be loaded. */
  errorMessage: string
  /** Loads the record again. */
  load: () => Promise<unknown>
}

/**
 * Loads the record that a page shows or edits. The reactive result contains:
 * - `info`: the record. `reply`: the whole reply.
 * - `state`: 'loading', 'ready' or 'failed'.
 * - `load()` loads the record again. If that fails, the old record stays and the user gets a message.
 *
 * Put the content of the page into `<RecordGate>`, which shows it as soon as the record is loaded. For a form without a
 * stored record, pass `exists: false`: nothing is loaded, and `state` is 'ready' at once.
 */
export function useRecord<
  Address extends string,
  Action extends string,
  Part extends string = '',
  Exists extends boolean = true,
>(
  options: RecordOptions<Address, Action, Part, Exists>,
): LoadedRecord<
  ReplyFieldOf<Address, Action, Part> | (Exists extends true ? never : undefined),
  SuccessReply<ReplyOf<Address, Action>> | (Exists extends true ? never : undefined)
>
export function useRecord(options: RecordOptions): LoadedRecord {
  const { exists = true, overlay = true } = options
  const info = shallowRef()
  const reply = shallowRef<Reply>()
  const record: LoadedRecord = reactive({
    info,
    reply,
    state: exists ? 'loading' : 'ready',
    errorMessage: '',
    load,
  })
  const page = usePage()
  let lastRequest = 0
  const applyResults = exists ? deferResults() : () => {}

  async function load() {
    const currentRequest = ++lastRequest
    let errorMessage = ''
    const fields = options.fields?.() ?? {}
    const newReply = await callService(options.service, options.action, fields, {
      overlay: overlay === 'first' ? !info.value : overlay,
      refused: (refusal) => (errorMessage = refusal.ReturnMessage),
      failed: (error) => (errorMessage = error.message),
    })
    if (currentRequest !== lastRequest) return
    const loadedInfo = options.info ? newReply?.[options.info] : newReply
    const isForm = options.exists !== undefined
    const refusesDeleted = isForm && !options.allowsDeleted && page.query.reenter !== '1'
    if (loadedInfo && refusesDeleted && loadedInfo.is_recyclebin === 1) errorMessage = '该数据已被删除'
    else if (loadedInfo) {
      info.value = loadedInfo
      reply.value = newReply!
      trackRecord(page, fields, loadedInfo)
      await options.onLoaded?.(loadedInfo, newReply!)
      record.state = 'ready'
      return applyResults()
    }
    errorMessage ||= '记录不存在或已删除'
    if (info.value) return toast(errorMessage) // the old record stays
    record.errorMessage = errorMessage
    record.state = 'failed'
  }

  if (exists) {
    void load()
    if (options.flags) onReloadFlag(options.flags, load, { keepFlags: options.keepFlags })
    if (options.reloadOnShow) {
      let hasShown = false
      onShow(() => {
        if (hasShown) void load()
        hasShown = true
      })
    }
  }
  return record
}
