import { reactive, shallowRef } from 'vue'
import type { Flag } from '@/common/flagNames'
import { onFlag } from '@/common/flags'
import { type Fields, type Reply, ask } from '@/common/serviceClient'
import { toast } from '@/shell/messages'
import { awaitFilling, onShow, usePage } from '@/shell/pages'
import { noteRevision } from './revisions'

export interface RecordOptions<Info> {
  service: string
  action: string
  /** The reply's field that holds the record; without it the whole reply does. */
  info?: string
  fields: () => Fields
  /** False for a form that starts a new record: there is nothing to load. */
  exists?: boolean
  /** Reloads when the page is shown again after one of these flags was raised. */
  flags?: Flag | Flag[]
  keepFlags?: boolean
  /** Reloads whenever the page is shown again. */
  everyShow?: boolean
  /** Blocks the screen while it loads; 'first' only until there is something to show. */
  overlay?: boolean | 'first'
  loaded?: (info: Info, reply: Reply) => unknown
}

/**
 * A record that a page shows or edits. What could not be loaded is neither shown as empty nor saved over:
 * `recordGate` keeps the page behind it until the record is there.
 */
export function useRecord<Info extends object = any>(options: RecordOptions<Info>) {
  const { exists = true, overlay = true } = options
  const info = shallowRef<Info>()
  const reply = shallowRef<Reply>()
  const record = reactive({
    info,
    reply,
    state: exists ? ('loading' as 'loading' | 'ready' | 'failed') : 'ready',
    /** Why the record could not be loaded. */
    trouble: '',
    load,
  })
  const page = usePage()
  let question = 0
  const filled = exists ? awaitFilling() : () => {}

  async function load() {
    const mine = ++question
    let trouble = ''
    const fields = options.fields()
    const answer = await ask(options.service, options.action, fields, {
      overlay: overlay === 'first' ? !info.value : overlay,
      refused: (refusal) => (trouble = refusal.ReturnMessage),
      failed: (error) => (trouble = error.message),
    })
    if (mine !== question) return
    const found = (options.info ? answer?.[options.info] : answer) as Info | null | undefined
    if (found) {
      info.value = found
      reply.value = answer!
      noteRevision(page, fields, found, load)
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
