import { type Actions, needs } from '../../actions'
import { type Request, refuse, seal, sealTypes } from '../../books'
import { project } from '../../records/basics/projects'

const list = (of: keyof typeof sealTypes) =>
  needs('account_seal.show', (fields, { book }) => {
    const { rows, count } = book.list(seal, { where: { type: sealTypes[of] }, page: fields })
    return { SealList: rows, RecordCount: count }
  })
const revoke = needs('account_seal.delete', ({ seal_id }: Request, { book }) => book.remove(seal, seal_id))

export const FinanceService = {
  GetAccountSealDateList: list('date'),
  GetAccountSealProjectList: list('project'),

  SaveAccountSealDate: needs('account_seal.add', ({ date, remark }, { book }) => {
    if (!date) refuse('请选择封账日期')
    book.save(seal, { type: sealTypes.date, date, remark, user_name: book.actor.user.name })
  }),
  SaveAccountSealProject: needs('account_seal.add', ({ project_id, remark }, { book }) => {
    if (!(Number(project_id) > 0)) refuse('请选择封账项目')
    if (book.whole.first(seal, { type: sealTypes.project, project_id })) refuse('该项目已封账')
    const { project_name } = book.get(project, project_id)
    const { name: user_name } = book.actor.user
    book.save(seal, { type: sealTypes.project, project_id, project_name, remark, user_name })
  }),

  DeleteAccountSealDate: revoke,
  DeleteAccountSealProject: revoke,
} satisfies Actions
