import { raiseReloadFlags } from '@/common/flags'
import { forgetSave, findLostSaves } from '@/common/pendingSaves'
import { type IdempotencyState, RequestError, postHttp, sessionFields } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { confirm, showAlert, toast } from '@/shell/messages'
import { rerunShowHooks } from '@/shell/pages'

const outcomeTexts = {
  done: '已经保存成功,请勿重复提交。',
  undone: '没有保存,请重新提交。',
  // Some services can't report the result of a save.
  unknown: '没有收到结果,可能已经保存。请先核对,以免重复。',
}
type Outcome = keyof typeof outcomeTexts

/**
 * Asks the service whether a save was done. Undefined without a connection. If it wasn't done, the service cancels its
 * idempotency key, so that a late request can't save any more.
 */
async function fetchOutcome(save_key: string): Promise<Outcome | undefined> {
  try {
    const fields = { action: 'GetSaveResult', ...sessionFields(), asked_key: save_key }
    const { data } = await postHttp(UserServiceUrl, fields)
    if (data.ReturnValue !== 'true' || data.is_saved === undefined) return 'unknown'
    return Number(data.is_saved) === 1 ? 'done' : 'undone'
  } catch (error) {
    if (!(error instanceof RequestError)) throw error
    return error.statusCode ? 'unknown' : undefined
  }
}

let pendingReport: Promise<boolean> | undefined

/**
 * Fetches the results of all saves whose reply was lost, and shows them to the user. Returns true if there were none.
 * Parallel calls share one run.
 */
export function reportLostSaves(): Promise<boolean> {
  return (pendingReport ??= fetchAndShowOutcomes().finally(() => (pendingReport = undefined)))
}
/** Fetches the results of lost saves, and shows them to the user. Returns true if there were no lost saves. */
async function fetchAndShowOutcomes() {
  const lostSaves = await findLostSaves()
  const messages: string[] = []
  for (const { save_key, page: pageTitle, time, flags } of lostSaves) {
    const outcome = await fetchOutcome(save_key)
    if (!outcome) break // without a connection, the others have to wait, too
    forgetSave(save_key)
    if (outcome !== 'undone') raiseReloadFlags(...flags)
    messages.push(`${time} 在“${pageTitle}”提交的内容${outcomeTexts[outcome]}`)
  }
  if (messages.length) {
    void showAlert(messages.join('\n'), { title: '上次提交的结果' })
    rerunShowHooks() // the pages reload and show what was saved
  }
  return !lostSaves.length
}

const showOfflineMessage = () => toast('网络连接失败,请检查网络')

/**
 * Resolves with true if a save can be sent without saving anything twice. Call it before sending a save if an earlier reply
 * was lost.
 * - If the result is false, don't send the save. The user has got a message.
 * - `retry` is called if the user then decides to send the save anyway.
 */
export async function resolveLostSave(idempotency: IdempotencyState, retry: () => unknown): Promise<boolean> {
  const { save_key, isReplyLost } = idempotency
  // The lost reply belongs to another form: the user sees the result first, and then saves again.
  if (!isReplyLost || !save_key) {
    const hadNoLostSaves = await reportLostSaves()
    const hasUnknownResults = !hadNoLostSaves && (await findLostSaves()).length > 0
    if (hasUnknownResults) showOfflineMessage()
    return hadNoLostSaves
  }

  const outcome = await fetchOutcome(save_key)
  if (outcome === 'done') return true // the service returns the stored reply for the same key
  if (!outcome) {
    showOfflineMessage()
    return false
  }

  forgetSave(save_key)
  /** Makes the next try a new save, with another key. */
  const startNewSave = () => {
    idempotency.save_key = undefined
    idempotency.isReplyLost = false
  }
  if (outcome === 'undone') {
    startNewSave()
    return true
  }
  void confirm(`上次提交${outcomeTexts.unknown}`, { yes: '仍要提交' }).then((isConfirmed) => {
    if (!isConfirmed) return
    startNewSave()
    return retry()
  })
  return false
}
