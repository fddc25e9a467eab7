import { ref } from 'vue'
import type { Fields, IdempotencyState } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { askChange } from '@/components/record/revisions'
import { usePage } from '@/shell/pages'

/**
 * The steps of a wizard: each is saved as the user leaves it, while he goes on. They reach the service in their order, for
 * each tells the record as the one before has left it. What was refused or got lost is sent again before the next one.
 */
export function useStepSaves() {
  const page = usePage()
  let waiting: { action: string; fields: Fields; once: IdempotencyState }[] = []

  async function sendAll(): Promise<boolean> {
    for (let [step] = waiting; step; [step] = waiting) {
      const sent = step
      const reply = await askChange(page, UserServiceUrl, sent.action, sent.fields, {
        idempotency: sent.once,
      })
      if (!reply) {
        if (!sent.once.isReplyLost) sent.once = {}
        return false
      }
      waiting = waiting.filter((each) => each !== sent)
    }
    return true
  }
  let last = Promise.resolve(true)
  /** Whether all that was left behind stands by now. */
  const sent = () => (last = last.then(sendAll))

  /** What was saved for the same book before is out of date. */
  function save(action: string, fields: Fields) {
    const isSame = (each: (typeof waiting)[0]) =>
      each.action === action && each.fields.book_id === fields.book_id
    waiting = [...waiting.filter((each) => !isSame(each)), { action, fields, once: {} }]
    return sent()
  }

  const busy = ref(false)
  /** Ends the wizard with its last save, once all others stand. */
  async function end(finish: { run: () => Promise<unknown> }) {
    if (busy.value) return
    busy.value = true
    if (await sent()) await finish.run()
    busy.value = false
  }
  return { busy, save, sent, end }
}
