import { signedInAction, type Actions } from '../../actions'
import { compactText, parsePage, toSearchTerm } from '../../core'

interface Line {
  id: number
  user_name: string
  action_type: string
  add_time: string
  app_type: string
  remark: string
}

export const UserService = {
  /** What was done in this book and to the company: all of it for the administrator, else one's own. */
  GetLogList: signedInAction((fields, { book, company, user }) => {
    const { size, offset } = parsePage(fields)
    const keyword = toSearchTerm(fields.keyword)
    const text = 'user_name || action_type || remark'
    // Looking for a few digits takes longer: only lines that have them at all are looked at once more.
    const isFew = keyword !== compactText(keyword)
    const found = `from operations where book in (@book, @company) and (@all = 1 or user_id = @user)
      ${keyword && `and instr(compactText(${text}), @words) > 0`}
      ${isFew ? `and instr(toSearchText(${text}), @keyword) > 0` : ''}`
    const words = isFew ? compactText(fields.keyword!) : keyword
    const values = { company: company.id, all: user.user_type === 1 ? 1 : 0, user: user.id, keyword, words }
    const [{ count }] = book.query<{ count: number }>(`select count(*) as count ${found}`, values) as [
      { count: number },
    ]
    return {
      LogList: book.query<Line>(
        `select id, user_name, action_type, add_time, app_type, remark ${found}
         order by add_time desc, id desc limit @size offset @offset`,
        { ...values, size, offset },
      ),
      RecordCount: count,
    }
  }),
} satisfies Actions
