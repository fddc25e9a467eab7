import { type Actions, signedInAction } from '../../actions'
import { type Book, message, refuse } from '../../core'

export const countUnreadMessages = (book: Book, reader_id: number) =>
  book.totals(message, { where: { reader_id, is_read: 0 } }).count

export const UserService = {
  GetMessageList: signedInAction(({ is_read, ...page }, { book, user }) => {
    const where = { reader_id: user.id, is_read: is_read === '99' ? undefined : is_read }
    const { rows, count } = book.list(message, { where, order: '-add_time', page })
    return { MessageList: rows.map((row) => ({ ...row, post_time: row.add_time })), RecordCount: count }
  }),

  /** Returns a message and marks it as read. */
  GetMessageInfo: signedInAction(({ messageId }, { book, user }) => {
    const current = book.first(message, { id: Number(messageId) || 0, reader_id: user.id })
    if (!current) refuse('消息不存在或已删除')
    const { add_time: post_time, ...info } = current.is_read
      ? current
      : book.patch(message, current.id, { is_read: 1 })
    return { MessageInfo: { ...info, post_time } }
  }),
} satisfies Actions
