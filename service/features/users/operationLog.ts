import { signedInAction, type Actions } from '../../actions'
import { compactText, parsePage, toSearchTerm } from '../../core'

interface LogEntry {
  id: number
  user_name: string
  action_type: string
  add_time: string
  app_type: string
  remark: string
}

export const UserService = {
  /** Lists the operations in this book and those that concern the whole company. Only the administrator sees those of others. */
  GetLogList: signedInAction((fields, { book, company, user }) => {
    const { size, offset } = parsePage(fields)
    const keyword = toSearchTerm(fields.keyword)
    const text = 'user_name || action_type || remark'
    // `toSearchText` is slow, and only needed for short numbers. So it runs only on entries that contain the digits at all.
    const isShortNumber = keyword !== compactText(keyword)
    const source = `from operations where book in (@book, @company) and (@all = 1 or user_id = @user)
      ${keyword && `and instr(compactText(${text}), @compactKeyword) > 0`}
      ${isShortNumber ? `and instr(toSearchText(${text}), @keyword) > 0` : ''}`
    const compactKeyword = isShortNumber ? compactText(fields.keyword!) : keyword
    const values = {
      company: company.id,
      all: user.user_type === 1 ? 1 : 0,
      user: user.id,
      keyword,
      compactKeyword,
    }
    const [{ count }] = book.query<{ count: number }>(`select count(*) as count ${source}`, values) as [
      { count: number },
    ]
    return {
      LogList: book.query<LogEntry>(
        `select id, user_name, action_type, add_time, app_type, remark ${source}
         order by add_time desc, id desc limit @size offset @offset`,
        { ...values, size, offset },
      ),
      RecordCount: count,
    }
  }),
} satisfies Actions
