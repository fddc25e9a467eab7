import { raiseFlags } from '@/common/flags'
import { forgetSave, findLostSaves } from '@/common/pendingSaves'
import { type IdempotencyState, RequestError, postHttp, sessionFields } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { confirm, showAlert, toast } from '@/shell/messages'
import { rerunShowHooks } from '@/shell/pages'

const outcomes = {
  done: '已经保存成功,请勿重复提交。',
  undone: '没有保存,请重新提交。',
  // Some services can't report the result of a save.
  unknown: '没有收到结果,可能已经保存。请先核对,以免重复。',
}
type Outcome = keyof typeof outcomes

/**
 * Asks the service whether a save was done. Undefined without a connection. If it wasn't done, the service cancels its
 * idempotency key, so that a late request can't save any more.
 */
async function fetchOutcome(save_key: string): Promise<Outcome | undefined> {
  try {
    const fields = { action: 'GetSaveResult', ...sessionFields(), asked_key: save_key }
    const { data } = await postHttp(UserServiceUrl, fields)
    if (data.ReturnValue !== 'true') return 'unknown'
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
  return (pendingReport ??= findAndReport().finally(() => (pendingReport = undefined)))
}
async function findAndReport() {
  const lost = await findLostSaves()
  const messages: string[] = []
  for (const { save_key, page, time, flags } of lost) {
    const outcome = await fetchOutcome(save_key)
    if (!outcome) break
    forgetSave(save_key)
    if (outcome !== 'undone') raiseFlags(...flags)
    messages.push(`${time} 在“${page}”提交的内容${outcomes[outcome]}`)
  }
  if (messages.length) {
    void showAlert(messages.join('\n'), '上次提交的结果')
    rerunShowHooks() // the pages reload and show what was saved
  }
  return !lost.length
}

const showOffline = () => toast('网络连接失败,请检查网络')

/**
 * Resolves with true if a save can be sent without saving anything twice. Call it before sending a save if an earlier reply
 * was lost.
 * - If the result is false, don't send the save. The user has got a message.
 * - `retry` is called if the user then decides to send the save anyway.
 */
export async function canSendSave(idempotency: IdempotencyState, retry: () => unknown): Promise<boolean> {
  const { save_key } = idempotency
  if (!idempotency.isReplyLost || !save_key) {
    const isClear = await reportLostSaves()
    if (!isClear && (await findLostSaves()).length) showOffline()
    return isClear
  }
  const outcome = await fetchOutcome(save_key)
  if (outcome === 'done') return true // the service returns the stored reply for the same key
  if (!outcome) {
    showOffline()
    return false
  }
  forgetSave(save_key)
  const renewKey = () => Object.assign(idempotency, { save_key: undefined, isReplyLost: false })
  if (outcome === 'undone') return !!renewKey()
  void confirm(`上次提交${outcomes.unknown}`, { yes: '仍要提交' }).then((yes) => yes && renewKey() && retry())
  return false
}
