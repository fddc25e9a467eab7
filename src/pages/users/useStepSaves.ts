import { ref } from 'vue'
import type { Fields, IdempotencyState } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { callWithConflictCheck } from '@/components/record/revisions'
import { usePage } from '@/shell/pages'

/**
 * Saves the steps of a wizard in the background, one after another, while the user continues.
 * - `save(action, fields)` sends a step to `UserService`. If a step with the same `action` and `fields.book_id` isn't saved
 *   yet, the new step replaces it.
 * - `sendPending()` sends failed steps once more. Resolves with true if all steps are saved now, otherwise with false.
 * - `finish(lastSave)` sends failed steps once more. If all steps are saved now, it calls `lastSave.run()`.
 * - `isSaving`: a ref that is true while `finish` runs.
 */
export function useStepSaves() {
  const page = usePage()
  let pending: { action: string; fields: Fields; idempotency: IdempotencyState }[] = []

  async function sendAll(): Promise<boolean> {
    while (pending.length) {
      const request = pending[0]!
      const reply = await callWithConflictCheck(page, UserServiceUrl, request.action, request.fields, {
        idempotency: request.idempotency,
      })
      if (!reply) {
        // If the reply got lost, the step may be saved. A retry with the same key doesn't save it twice.
        if (!request.idempotency.isReplyLost) request.idempotency = {}
        return false
      }
      pending = pending.filter((other) => other !== request)
    }
    return true
  }
  let lastRun = Promise.resolve(true)
  /** Waits for the previous run, so that steps are saved one after another. */
  const sendPending = () => (lastRun = lastRun.then(sendAll))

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
