import { signedInAction, type Actions } from '../../actions'
import { compactText, parsePage, splitKeyword, toSearchTerm, isAdministrator } from '../../core'

interface LogEntry {
  id: number
  user_name: string
  action_type: string
  add_time: string
  app_type: string
  remark: string
}

/** Returns SQL conditions for the entries that contain all words of a keyword, with the values of their parameters. */
function keywordFilter(keyword?: string) {
  const searchedText = 'user_name || action_type || remark'
  const values: Record<string, string> = {}
  const conditions = splitKeyword(keyword).map((word, index) => {
    const term = toSearchTerm(word)
    // `toSearchTerm` writes short numbers as capital letters. Only texts from `toSearchText` contain these. That function is
    // slow, so it runs only on entries that contain the digits at all.
    const isShortNumber = term !== compactText(term)
    values[`compact${index}`] = isShortNumber ? compactText(word) : term
    values[`term${index}`] = term
    return `and instr(compactText(${searchedText}), @compact${index}) > 0
      ${isShortNumber ? `and instr(toSearchText(${searchedText}), @term${index}) > 0` : ''}`
  })
  return { conditions: conditions.join(' '), values }
}

export const UserService = {
  /** Lists the operations in this book and those that concern the whole company. Only the administrator sees those of others. */
  GetLogList: signedInAction((fields, { book, company, user }) => {
    const { size, offset } = parsePage(fields)
    const { conditions, values } = keywordFilter(fields.keyword)
    const matchingEntries = `from operations where book in (@book, @company) and (@all = 1 or user_id = @user) ${conditions}`
    const parameters = {
      company: company.id,
      all: isAdministrator(user) ? 1 : 0,
      user: user.id,
      ...values,
    }
    const [total] = book.query<{ count: number }>(`select count(*) as count ${matchingEntries}`, parameters)
    return {
      LogList: book.query<LogEntry>(
        `select id, user_name, action_type, add_time, app_type, remark ${matchingEntries}
         order by add_time desc, id desc limit @size offset @offset`,
        { ...parameters, size, offset },
      ),
      RecordCount: total!.count,
    }
  }),
} satisfies Actions
