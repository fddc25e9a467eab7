import { type Actions, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  countLockedPendingRecords,
  refuse,
  periodLock,
  periodLockTypes,
} from '../../core'
import { project } from '../../records/masterData/projects'

const listPeriodLocks = (type: keyof typeof periodLockTypes) =>
  actionWithRight('account_seal.show', (fields, { book }) => {
    const { rows, count } = book.list(periodLock, { where: { type: periodLockTypes[type] }, page: fields })
    return { SealList: rows, RecordCount: count }
  })
const deletePeriodLock = actionWithRight('account_seal.delete', ({ seal_id }: RequestFields, { book }) =>
  book.remove(periodLock, seal_id),
)

/** Saves a period lock. Refuses to lock records that still await approval. */
function savePeriodLock(book: Book, lock: Record<string, unknown>): void {
  const pendingBefore = countLockedPendingRecords(book)
  book.save(periodLock, { ...lock, user_name: book.actor.user.name })
  const newlyLocked = [...countLockedPendingRecords(book)]
    .map(([title, count]) => ({ title, count: count - (pendingBefore.get(title) ?? 0) }))
    .filter(({ count }) => count > 0)
  if (!newlyLocked.length) return
  const total = newlyLocked.reduce((sum, { count }) => sum + count, 0)
  const parts = newlyLocked.map(({ title, count }) => `${title}${count}笔`).join('、')
  refuse(`封账范围内还有${total}笔单据待审核(${parts}),封账后将不能审核或修改,请先审核或删除`)
}

export const FinanceService = {
  GetAccountSealDateList: listPeriodLocks('date'),
  GetAccountSealProjectList: listPeriodLocks('project'),

  SaveAccountSealDate: actionWithRight('account_seal.add', ({ date, remark }, { book }) => {
    if (!date) refuse('请选择封账日期')
    savePeriodLock(book, { type: periodLockTypes.date, date, remark })
  }),
  SaveAccountSealProject: actionWithRight('account_seal.add', ({ project_id, remark }, { book }) => {
    if (!(Number(project_id) > 0)) refuse('请选择封账项目')
    if (book.withHiddenRecords.first(periodLock, { type: periodLockTypes.project, project_id }))
      refuse('该项目已封账')
    const { project_name } = book.get(project, project_id)
    savePeriodLock(book, { type: periodLockTypes.project, project_id, project_name, remark })
  }),

  DeleteAccountSealDate: deletePeriodLock,
  DeleteAccountSealProject: deletePeriodLock,
} satisfies Actions
