import { type Actions, actionWithRight } from '../../actions'
import { type RequestFields, refuse, periodLock, periodLockTypes } from '../../core'
import { project } from '../../records/masterData/projects'

const listPeriodLocks = (type: keyof typeof periodLockTypes) =>
  actionWithRight('account_seal.show', (fields, { book }) => {
    const { rows, count } = book.list(periodLock, { where: { type: periodLockTypes[type] }, page: fields })
    return { SealList: rows, RecordCount: count }
  })
const deletePeriodLock = actionWithRight('account_seal.delete', ({ seal_id }: RequestFields, { book }) =>
  book.remove(periodLock, seal_id),
)

export const FinanceService = {
  GetAccountSealDateList: listPeriodLocks('date'),
  GetAccountSealProjectList: listPeriodLocks('project'),

  SaveAccountSealDate: actionWithRight('account_seal.add', ({ date, remark }, { book }) => {
    if (!date) refuse('请选择封账日期')
    book.save(periodLock, { type: periodLockTypes.date, date, remark, user_name: book.actor.user.name })
  }),
  SaveAccountSealProject: actionWithRight('account_seal.add', ({ project_id, remark }, { book }) => {
    if (!(Number(project_id) > 0)) refuse('请选择封账项目')
    if (book.withHiddenRecords.first(periodLock, { type: periodLockTypes.project, project_id }))
      refuse('该项目已封账')
    const { project_name } = book.get(project, project_id)
    const { name: user_name } = book.actor.user
    book.save(periodLock, { type: periodLockTypes.project, project_id, project_name, remark, user_name })
  }),

  DeleteAccountSealDate: deletePeriodLock,
  DeleteAccountSealProject: deletePeriodLock,
} satisfies Actions
