import { ref } from 'vue'
import type { Fields, IdempotencyState } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { callWithRevisions } from '@/components/record/revisions'
import { usePage } from '@/shell/pages'

/**
 * Saves the steps of a wizard in the background while the user continues. The requests are sent one after another, because
 * each save increases the revision of the record. A failed save is sent again before the next one.
 *
 * - `save(action, fields)` adds a save of `UserService`. It replaces a pending one with the same action and book.
 * - `sendPending()` resolves to whether all saves have succeeded.
 * - `finish(lastSave)` waits for all saves, and then runs the last one, which closes the wizard.
 */
export function useStepSaves() {
  const page = usePage()
  let pending: { action: string; fields: Fields; idempotency: IdempotencyState }[] = []

  async function sendAll(): Promise<boolean> {
    for (let [step] = pending; step; [step] = pending) {
      const request = step
      const reply = await callWithRevisions(page, UserServiceUrl, request.action, request.fields, {
        idempotency: request.idempotency,
      })
      if (!reply) {
        if (!request.idempotency.isReplyLost) request.idempotency = {}
        return false
      }
      pending = pending.filter((other) => other !== request)
    }
    return true
  }
  let last = Promise.resolve(true)
  const sendPending = () => (last = last.then(sendAll))

  function save(action: string, fields: Fields) {
    const isSame = (request: (typeof pending)[0]) =>
      request.action === action && request.fields.book_id === fields.book_id
    pending = [...pending.filter((request) => !isSame(request)), { action, fields, idempotency: {} }]
    return sendPending()
  }

  const isSaving = ref(false)
  async function finish(lastSave: { run: () => Promise<unknown> }) {
    if (isSaving.value) return
    isSaving.value = true
    if (await sendPending()) await lastSave.run()
    isSaving.value = false
  }
  return { isSaving, save, sendPending, finish }
}
