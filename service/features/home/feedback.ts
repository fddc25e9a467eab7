import { type Actions, type Context, signedInAction } from '../../actions'
import { type RequestFields, messageTypes, notify, refuse, markMessagesRead } from '../../core'
import { type Reply, feedback } from '../../records/office/feedback'

// The service answers by itself, at once: there is nobody behind it but the people who run it.
const answers = {
  first:
    '您好，感谢您的反馈！文字和图片都已保存在您自己的服务中，不会发送到别处。使用上的问题，可以先到“我的 - 帮助文档”里找找答案。如果还有要补充的，请直接在下面回复；问题解决后，请点“问题已解决”。',
  more: '补充的内容已收到并保存，谢谢！',
}

const pictures = (paths = '') => paths.split(',').filter(Boolean)
const withPaths = (images: string[]) => images.map((image_path) => ({ image_path }))
const reply = (is_ov_manager: 0 | 1, add_time: string, content: string, images: string[] = []): Reply => ({
  is_ov_manager,
  add_time,
  content,
  images,
})

/** A thread of the user's own. */
const own = ({ feedback_id }: RequestFields, { company, user }: Context) =>
  company.first(feedback, { id: Number(feedback_id) || 0, user_id: user.id }) ?? refuse('反馈不存在或已删除')

const statusOf = ({ is_solved }: { is_solved: number }) => (is_solved ? '已解决' : '已回复')

export const hasNewReply = ({ company, user }: Context) =>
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
        status_cn: statusOf(thread),
      })),
  })),

  SaveFeedback: signedInAction((fields, { company, book, user, now }) => {
    if (!fields.remark) refuse('问题描述不能为空')
    const { id: relation_id } = company.save(feedback, {
      title: fields.title,
      category_name: fields.category_name,
      content: fields.remark,
      contact: fields.contact,
      images: pictures(fields.album_filepath),
      replies: [reply(1, now, answers.first)],
      is_unread: 1,
    })
    notify(book, user.id, {
      title: '您的意见反馈有新回复',
      text: [answers.first],
      type: messageTypes.feedback,
      relation_id,
    })
  }),

  GetFeedbackInfo: signedInAction((fields, context) => {
    const thread = own(fields, context)
    if (thread.is_unread) context.company.patch(feedback, thread.id, { is_unread: 0 })
    markMessagesRead(context.book, thread.id, messageTypes.feedback, context.user.id)
    return {
      FeedbackInfo: {
        id: thread.id,
        content: thread.content,
        add_time: thread.add_time,
        status_cn: statusOf(thread),
        image_list: withPaths(thread.images),
        reply_list: thread.replies.map(({ images, ...rest }) => ({ ...rest, image_list: withPaths(images) })),
        action_list: { resolve: thread.is_solved ? 0 : 1 },
      },
    }
  }),

  ReplyFeedback: signedInAction((fields, context) => {
    const { id, is_solved, replies } = own(fields, context)
    if (is_solved) refuse('该反馈已解决')
    if (!fields.content) refuse('回复内容不能为空')
    const said = reply(0, context.now, fields.content, pictures(fields.album_filepath))
    const answer = reply(1, context.now, answers.more)
    context.company.patch(feedback, id, { replies: [...replies, said, answer] })
  }),

  ResolveFeedback: signedInAction((fields, context) => {
    context.company.patch(feedback, own(fields, context).id, { is_solved: 1 })
  }),
} satisfies Actions
