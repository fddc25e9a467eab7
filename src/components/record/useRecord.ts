import { reactive, shallowRef } from 'vue'
import type { Flag } from '@/shared/flagNames'
import { onFlag } from '@/common/flags'
import type { ActionName, ReplyFieldName, ReplyFieldOf, ReplyOf } from '@/common/replies'
import { type SuccessReply, type Fields, type Reply, callService } from '@/common/serviceClient'
import { toast } from '@/shell/messages'
import { deferResults, onShow, usePage } from '@/shell/pages'
import { noteRecord } from './revisions'

export interface RecordOptions<
  Address extends string = string,
  Action extends string = string,
  Part extends string = string,
  Exists extends boolean = boolean,
> {
  service: Address
  action: ActionName<Address, Action>
  /** The reply's field that holds the record; without it the whole reply does. */
  info?: ReplyFieldName<Address, Action, Part>
  fields?: () => Fields
  /** False for a form that starts a new record: there is nothing to load. */
  exists?: Exists
  /**
   * A form that also begins with what lies in the recycle bin, such as a copy. Others refuse what has been deleted, unless
   * they were opened to enter it anew: with `reenter: 1` in their query.
   */
  reenters?: boolean
  /** Reloads when the page is shown again after one of these flags was raised. */
  flags?: Flag | Flag[]
  keepFlags?: boolean
  /** Reloads whenever the page is shown again. */
  everyShow?: boolean
  /** Blocks the screen while it loads; 'first' only until there is something to show. */
  overlay?: boolean | 'first'
  loaded?: (
    info: ReplyFieldOf<Address, Action, Part>,
    reply: SuccessReply<ReplyOf<Address, Action>>,
  ) => unknown
}

export interface Loaded<Info = any, Told = any> {
  info: Info
  reply: Told
  state: 'loading' | 'ready' | 'failed'
  /** Why the record could not be loaded. */
  trouble: string
  load: () => Promise<unknown>
}

/**
 * A record that a page shows or edits. What could not be loaded is neither shown as empty nor saved over:
 * `recordGate` keeps the page behind it until the record is there.
 */
export function useRecord<
  Address extends string,
  Action extends string,
  Part extends string = '',
  Exists extends boolean = true,
>(
  options: RecordOptions<Address, Action, Part, Exists>,
): Loaded<
  ReplyFieldOf<Address, Action, Part> | (Exists extends true ? never : undefined),
  SuccessReply<ReplyOf<Address, Action>> | (Exists extends true ? never : undefined)
>
export function useRecord(options: RecordOptions): Loaded {
  const { exists = true, overlay = true } = options
  const info = shallowRef()
  const reply = shallowRef<Reply>()
  const record: Loaded = reactive({ info, reply, state: exists ? 'loading' : 'ready', trouble: '', load })
  const page = usePage()
  let question = 0
  const filled = exists ? deferResults() : () => {}

  async function load() {
    const mine = ++question
    let trouble = ''
    const fields = options.fields?.() ?? {}
    const answer = await callService(options.service, options.action, fields, {
      overlay: overlay === 'first' ? !info.value : overlay,
      refused: (refusal) => (trouble = refusal.ReturnMessage),
      failed: (error) => (trouble = error.message),
    })
    if (mine !== question) return
    const found = options.info ? answer?.[options.info] : answer
    const edits = options.exists !== undefined && !options.reenters && page.query.reenter !== '1'
    if (found && edits && found.is_recyclebin === 1) trouble = '该数据已被删除'
    else if (found) {
      info.value = found
      reply.value = answer!
      noteRecord(page, fields, found)
      await options.loaded?.(found, answer!)
      record.state = 'ready'
      return filled()
    }
    trouble ||= '记录不存在或已删除'
    // What is there already stays when it cannot be loaded anew.
    if (info.value) return toast(trouble)
    record.trouble = trouble
    record.state = 'failed'
  }

  if (exists) {
    void load()
    if (options.flags) onFlag(options.flags, load, { keep: options.keepFlags })
    if (options.everyShow) {
      let again = false
      onShow(() => {
        if (again) void load()
        again = true
      })
    }
  }
  return record
}
