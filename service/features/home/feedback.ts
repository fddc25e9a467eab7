import { messageTypes } from '../../../src/shared/messages'
import { type Actions, type Context, signedInAction } from '../../actions'
import { type RequestFields, notify, refuse, markMessagesRead } from '../../core'
import { type FeedbackReply, feedback } from '../../records/office/feedback'

// Replies are automatic, since a local service has no support team.
const automaticReplies = {
  first:
    '您好，感谢您的反馈！文字和图片都已保存在您自己的服务中，不会发送到别处。使用上的问题，可以先到“我的 - 帮助文档”里找找答案。如果还有要补充的，请直接在下面回复；问题解决后，请点“问题已解决”。',
  further: '补充的内容已收到并保存，谢谢！',
}

const splitPaths = (paths = '') => paths.split(',').filter(Boolean)
const toImageList = (images: string[]) => images.map((image_path) => ({ image_path }))
const createUserReply = (add_time: string, content: string, images: string[]): FeedbackReply => ({
  is_ov_manager: 0,
  add_time,
  content,
  images,
})
const createAutomaticReply = (add_time: string, content: string): FeedbackReply => ({
  is_ov_manager: 1,
  add_time,
  content,
  images: [],
})

/** Returns one of the user's own feedback threads. Refuses any other. */
const getOwnThread = ({ feedback_id }: RequestFields, { company, user }: Context) =>
  company.first(feedback, { id: Number(feedback_id) || 0, user_id: user.id }) ?? refuse('反馈不存在或已删除')

const statusText = ({ is_solved }: { is_solved: number }) => (is_solved ? '已解决' : '已回复')

export const hasUnreadFeedback = ({ company, user }: Context) =>
  company.totals(feedback, { where: { user_id: user.id, is_unread: 1 } }).count > 0

export const FeedbackService = {
  GetFeedbackList: signedInAction((fields, { company, user }) => ({
    FeedbackList: company
      .list(feedback, { where: { user_id: user.id }, page: fields })
      .rows.map(({ id, content, add_time, category_name, ...thread }) => ({
        id,
        content,
        add_time,
        category_name,
        user_name: user.real_name || user.user_name,
        read_status: thread.is_unread ? '未读' : '已读',
        status_cn: statusText(thread),
      })),
  })),

  SaveFeedback: signedInAction((fields, { company, book, user, now }) => {
    if (!fields.remark) refuse('问题描述不能为空')
    const { id: relation_id } = company.save(feedback, {
      title: fields.title,
      category_name: fields.category_name,
      content: fields.remark,
      contact: fields.contact,
      images: splitPaths(fields.album_filepath),
      replies: [createAutomaticReply(now, automaticReplies.first)],
      is_unread: 1,
    })
    notify(book, user.id, {
      title: '您的意见反馈有新回复',
      text: [automaticReplies.first],
      type: messageTypes.feedback,
      relation_id,
    })
  }),

  GetFeedbackInfo: signedInAction((fields, context) => {
    const thread = getOwnThread(fields, context)
    if (thread.is_unread) context.company.patch(feedback, thread.id, { is_unread: 0 })
    markMessagesRead(context.book, thread.id, messageTypes.feedback, context.user.id)
    return {
      FeedbackInfo: {
        id: thread.id,
        content: thread.content,
        add_time: thread.add_time,
        status_cn: statusText(thread),
        image_list: toImageList(thread.images),
        reply_list: thread.replies.map(({ images, ...rest }) => ({
          ...rest,
          image_list: toImageList(images),
        })),
        action_list: { resolve: thread.is_solved ? 0 : 1 },
      },
    }
  }),

  ReplyFeedback: signedInAction((fields, context) => {
    const { id, is_solved, replies } = getOwnThread(fields, context)
    if (is_solved) refuse('该反馈已解决')
    if (!fields.content) refuse('回复内容不能为空')
    const userReply = createUserReply(context.now, fields.content, splitPaths(fields.album_filepath))
    const automaticReply = createAutomaticReply(context.now, automaticReplies.further)
    context.company.patch(feedback, id, { replies: [...replies, userReply, automaticReply] })
  }),

  ResolveFeedback: signedInAction((fields, context) => {
    context.company.patch(feedback, getOwnThread(fields, context).id, { is_solved: 1 })
  }),
} satisfies Actions
