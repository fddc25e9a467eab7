import { expect, test } from 'vitest'
import type { Actions, Context } from '../../actions'
import { account } from '../../records/masterData/accounts'
import { FinanceService as billEntry } from '../bills/billEntry'
import { FinanceService } from '../bills/billReview'
import { Book, Refusal, type RequestFields, auditSetting, notify, openDatabase } from '../../core'
import { FeedbackService, hasUnreadFeedback } from './feedback'
import { UserService, countUnreadMessages } from './messages'

const actions: Actions = { ...billEntry, ...FinanceService, ...FeedbackService, ...UserService }
const [creator, first, last] = [1, 2, 3]

function start() {
  const db = openDatabase()
  const contextOf = (id: number) => {
    const actor = { user: { id, name: `用户${id}` }, now: '2026-03-01 09:00:00' }
    const [book, company] = [new Book(db, 7, actor), new Book(db, 5, actor)]
    const user = { id, real_name: actor.user.name }
    return {
      book,
      company,
      user,
      now: actor.now,
      hasRight: () => true,
      requireRight: () => {},
    } as unknown as Context
  }
  const ask = (id: number, action: string, fields: RequestFields = {}): any =>
    actions[action]!(fields, contextOf(id))
  const unread = () => [creator, first, last].map((id) => countUnreadMessages(contextOf(id).book, id))
  return { contextOf, ask, unread }
}

test('a bill notifies each approver in turn, then its creator of the decision', () => {
  const { contextOf, ask, unread } = start()
  const audit_user_list = [first, last].map((user_id) => ({ user_id, user_name: '', audit_user_group_id: 0 }))
  contextOf(creator).book.save(auditSetting, {
    workflow_type: 1,
    is_one_approve: 2,
    audit_in_order: 1,
    audit_user_list,
  })

  const { id: paytype_id } = contextOf(creator).book.save(account, { paytype_name: '现金' })
  const bill = { money: '12.5', income_date: '2026-03-01', paytype_id: `${paytype_id}` }
  const { id: incomeId } = ask(creator, 'SaveIncome', bill)
  ask(creator, 'SaveIncome', { incomeId, detail: '改过' })
  expect(unread()).toEqual([0, 1, 0])
  ask(first, 'AuditIncome', { incomeId, auditType: '1' })
  expect(unread()).toEqual([0, 0, 1])
  ask(last, 'AuditIncome', { incomeId, auditType: '2', remark: '<b>重填' })
  expect(unread()).toEqual([1, 0, 0])

  const { MessageList, RecordCount } = ask(creator, 'GetMessageList', { is_read: '0' })
  expect(RecordCount).toBe(1)
  const messageId = MessageList[0].id
  expect(() => ask(first, 'GetMessageInfo', { messageId })).toThrow(Refusal)
  const { MessageInfo } = ask(creator, 'GetMessageInfo', { messageId })
  expect(MessageInfo).toMatchObject({ title: '收入账单审核驳回：12.50元', type: 4, relation_id: incomeId })
  expect(MessageInfo.content).toContain('审核意见：&#60;b&#62;重填')
  expect(unread()).toEqual([0, 0, 0])
  expect(ask(creator, 'GetMessageList', { is_read: '0' }).RecordCount).toBe(0)
  expect(ask(creator, 'GetMessageList', { is_read: '99' }).RecordCount).toBe(1)

  // Deleted records need no approval.
  const { id } = ask(creator, 'SaveIncome', bill)
  expect(unread()).toEqual([0, 1, 0])
  ask(creator, 'DeleteIncome', { incomeId: id })
  expect(unread()).toEqual([0, 0, 0])
})

test('the latest message comes first, whichever was saved first', () => {
  const { contextOf, ask } = start()
  for (const day of ['02', '04', '03']) {
    const book = new Book(contextOf(first).book.db, 7, {
      user: { id: 0, name: '' },
      now: `2026-03-${day} 09:00:00`,
    })
    notify(book, first, { title: day, text: [] })
  }
  const { MessageList } = ask(first, 'GetMessageList', { is_read: '99' })
  expect(MessageList.map(({ title }: { title: string }) => title)).toEqual(['04', '03', '02'])
})

test('only its own user can read, continue and resolve a feedback thread', () => {
  const { contextOf, ask, unread } = start()
  ask(creator, 'SaveFeedback', { remark: '报表打不开', album_filepath: '/files/a.png,/files/b.png' })
  expect([hasUnreadFeedback(contextOf(creator)), hasUnreadFeedback(contextOf(first)), ...unread()]).toEqual([
    true,
    false,
    1,
    0,
    0,
  ])
  const [{ id, read_status }] = ask(creator, 'GetFeedbackList').FeedbackList
  expect(read_status).toBe('未读')
  expect(ask(first, 'GetFeedbackList').FeedbackList).toEqual([])

  const thread = { feedback_id: `${id}` }
  const info = () => ask(creator, 'GetFeedbackInfo', thread).FeedbackInfo
  expect(info()).toMatchObject({
    content: '报表打不开',
    image_list: [{ image_path: '/files/a.png' }, { image_path: '/files/b.png' }],
    reply_list: [{ is_ov_manager: 1 }],
    action_list: { resolve: 1 },
  })
  expect([hasUnreadFeedback(contextOf(creator)), ...unread()]).toEqual([false, 0, 0, 0])

  for (const action of ['GetFeedbackInfo', 'ReplyFeedback', 'ResolveFeedback'])
    expect(() => ask(first, action, { ...thread, content: '我来' })).toThrow('反馈不存在')
  ask(creator, 'ReplyFeedback', { ...thread, content: '又好了', album_filepath: '' })
  ask(creator, 'ResolveFeedback', thread)
  expect(info()).toMatchObject({ status_cn: '已解决', action_list: { resolve: 0 } })
  expect(info().reply_list[1]).toMatchObject({ is_ov_manager: 0, content: '又好了', image_list: [] })
  expect(() => ask(creator, 'ReplyFeedback', { ...thread, content: '还有' })).toThrow('已解决')
})
