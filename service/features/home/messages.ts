import { type Actions, signedInAction } from '../../actions'
import { type Book, message, refuse } from '../../core'

export const unreadMessages = (book: Book, reader_id: number) =>
  book.totals(message, { where: { reader_id, is_read: 0 } }).count

export const UserService = {
  GetMessageList: signedInAction(({ is_read, ...page }, { book, user }) => {
    const where = { reader_id: user.id, is_read: is_read === '99' ? undefined : is_read }
    const { rows, count } = book.list(message, { where, order: '-add_time', page })
    return { MessageList: rows.map((row) => ({ ...row, post_time: row.add_time })), RecordCount: count }
  }),

  /** Whoever opens a message has read it. */
  GetMessageInfo: signedInAction(({ messageId }, { book, user }) => {
    const found = book.first(message, { id: Number(messageId) || 0, reader_id: user.id })
    if (!found) refuse('消息不存在或已删除')
    const { add_time: post_time, ...read } = found.is_read
      ? found
      : book.patch(message, found.id, { is_read: 1 })
    return { MessageInfo: { ...read, post_time } }
  }),
} satisfies Actions
