import { ref } from 'vue'
import type { Fields, IdempotencyState } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { callWithRevisions } from '@/components/record/revisions'
import { usePage } from '@/shell/pages'

/**
 * Saves the steps of a wizard in the background, one after another, while the user continues.
 * - `save(action, fields)` sends a step to `UserService`. If the same step was sent before and isn't saved yet, the new fields
 *   replace the old ones. Steps are the same if `action` and `fields.book_id` are equal.
 * - `sendPending()` sends failed saves once more. It resolves to true when all saves have succeeded, to false otherwise.
 * - `finish(lastSave)` calls `sendPending()`, and then `lastSave.run()` if all saves have succeeded.
 * - `isSaving` is true while `finish` runs.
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
