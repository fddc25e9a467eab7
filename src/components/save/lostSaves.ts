import { raiseFlags } from '@/common/flags'
import { forgetSave, findLostSaves } from '@/common/pendingSaves'
import { type IdempotencyState, RequestError, postHttp, sessionFields } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'
import { confirm, showAlert, toast } from '@/shell/messages'
import { rerunShowHooks } from '@/shell/pages'

const outcomes = {
  done: '已经保存成功,请勿重复提交。',
  undone: '没有保存,请重新提交。',
  // Not every service can answer the question.
  unknown: '没有收到结果,可能已经保存。请先核对,以免重复。',
}
type Outcome = keyof typeof outcomes

/**
 * What became of a save, by a question that books nothing; undefined without a connection. What a service has not done
 * by then it won't do any more.
 */
async function outcomeOf(asked_key: string): Promise<Outcome | undefined> {
  try {
    const fields = { action: 'GetSaveResult', ...sessionFields(), asked_key }
    const { data } = await postHttp(UserServiceUrl, fields)
    if (data.ReturnValue !== 'true') return 'unknown'
    return Number(data.is_saved) === 1 ? 'done' : 'undone'
  } catch (error) {
    if (!(error instanceof RequestError)) throw error
    return error.statusCode ? 'unknown' : undefined
  }
}

let settling: Promise<boolean> | undefined

/** Tells the user what became of the saves whose reply got lost. False when there was something to tell, or still is. */
export function settleSaves(): Promise<boolean> {
  return (settling ??= settle().finally(() => (settling = undefined)))
}
async function settle() {
  const lost = await findLostSaves()
  const news: string[] = []
  for (const { save_key, page, time, flags } of lost) {
    const outcome = await outcomeOf(save_key)
    if (!outcome) break
    forgetSave(save_key)
    if (outcome !== 'undone') raiseFlags(...flags)
    news.push(`${time} 在“${page}”提交的内容${outcomes[outcome]}`)
  }
  if (news.length) {
    void showAlert(news.join('\n'), '上次提交的结果')
    rerunShowHooks() // with what has been saved
  }
  return !lost.length
}

const offline = () => toast('网络连接失败,请检查网络')

/** Whether a save may be sent: not before the user knows what became of an earlier one. */
export async function maySend(once: IdempotencyState, again: () => unknown): Promise<boolean> {
  const { save_key } = once
  if (!once.isReplyLost || !save_key) {
    const settled = await settleSaves()
    if (!settled && (await findLostSaves()).length) offline()
    return settled
  }
  const outcome = await outcomeOf(save_key)
  if (outcome === 'done') return true // the same key brings the reply that got lost
  if (!outcome) {
    offline()
    return false
  }
  forgetSave(save_key)
  const renew = () => Object.assign(once, { save_key: undefined, isReplyLost: false })
  if (outcome === 'undone') return !!renew()
  void confirm(`上次提交${outcomes.unknown}`, { yes: '仍要提交' }).then((yes) => yes && renew() && again())
  return false
}
