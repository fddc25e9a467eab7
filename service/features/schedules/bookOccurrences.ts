import { timingTypes } from '../../../src/shared/timingRule'
import { messageTypes } from '../../../src/shared/messages'
import type { Context } from '../../actions'
import {
  type Book,
  type Values,
  notifyCreator,
  wasCreatorNotified,
  pickFields,
  markMessagesRead,
  formatAmount,
  refuse,
} from '../../core'
import type { ScheduledJob } from '../../due'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { saveBill } from '../../records/money/billEntry'
import { billSides } from '../../records/money/bills'
import { saveDebt } from '../../records/money/debtEntry'
import { debtSides } from '../../records/money/debts'
import {
  type Occurrence,
  notBookedFilter,
  occurrenceStatuses,
  scheduledRecordFields,
  timingDetail,
} from '../../records/money/schedules'

// Books the occurrences of schedules: on its date, an occurrence becomes an ordinary bill or debt.

/** The data of an occurrence, from which its bill or debt is created. */
type PlannedRecord = Values<typeof scheduledRecordFields> &
  Pick<Occurrence, 'timing_type' | 'date' | 'account_period'> &
  Partial<Pick<Occurrence, 'timing_id'>>

/** Functions that save the record, by `timing_type`. */
const saveByType: Record<number, (context: Context, fields: PlannedRecord) => { id: number }> = {
  [timingTypes.income]: (context, { amount: money, ...fields }) =>
    saveBill(context, billSides.income, { ...fields, money }),
  [timingTypes.expense]: (context, { amount: money, ...fields }) =>
    saveBill(context, billSides.expenditure, { ...fields, money }),
  [timingTypes.receivable]: (context, { detail: remark, ...fields }) =>
    saveDebt(context, debtSides.receivable, { ...fields, remark }),
  [timingTypes.payable]: (context, { detail: remark, ...fields }) =>
    saveDebt(context, debtSides.payable, { ...fields, remark }),
}
export const isScheduleType = (timing_type: unknown) => Number(timing_type) in saveByType

/**
 * Creates the bill or debt that a schedule has planned for a date, and returns its id. Refuses invalid data, as the forms
 * for bills and debts do, and a stopped counterparty or project.
 */
export function createPlannedRecord(context: Context, planned: PlannedRecord): { id: number } {
  const { timing_type, date, account_period, timing_id } = planned
  // Records with the same `entered` may have the same value in a unique custom field.
  const answers = timing_id ? { ...planned.answers, entered: `${timing_id}` } : planned.answers
  const fields = { ...pickFields(scheduledRecordFields, planned), answers, timing_type, date, account_period }
  const saved = saveByType[timing_type]!(context, fields)
  requirePayeeAndProjectInUse(context, planned)
  return saved
}

/**
 * Refuses a stopped counterparty or project. Forms no longer offer them, and a schedule would go on using them unnoticed. A
 * hidden category or a handler who has left changes nothing about the amount, so it is booked all the same.
 */
function requirePayeeAndProjectInUse(
  { book: { withHiddenRecords: book } }: Context,
  { payee_id, project_id }: PlannedRecord,
): void {
  const payee = book.find(counterparty, payee_id)
  if (payee && !counterparty.isActive!(payee, book)) refuse(`来往单位[${payee.customer_name}]已停用`)
  const costProject = book.find(project, project_id)
  if (costProject && !project.isActive!(costProject, book)) refuse(`项目[${costProject.project_name}]已停用`)
}

/**
 * Marks the messages about failures of an occurrence as read. Call it when the occurrence was booked, changed or deleted.
 */
export const markFailureMessagesRead = ({ withHiddenRecords }: Book, { id }: Pick<Occurrence, 'id'>) =>
  markMessagesRead(withHiddenRecords, id, messageTypes.general)

/**
 * Creates the bill or debt for one date of a schedule (an occurrence), and marks the occurrence as booked. Throws a refusal
 * if the bill or debt is invalid. Messages about earlier failures are marked as read.
 */
export function bookOccurrence(occurrence: Occurrence, context: Context): void {
  const { id } = createPlannedRecord(context, occurrence)
  context.book.patch(timingDetail, occurrence.id, {
    status: occurrenceStatuses.booked,
    booked_id: id,
    trouble: '',
  })
  markFailureMessagesRead(context.book, occurrence)
}

/** Books the occurrences that are due. If one is refused, its creator gets a message with the reason. */
export const scheduledJob: ScheduledJob<(typeof timingDetail)['shape']> = {
  findDue: (book, today) =>
    book.all(timingDetail, { where: { status: notBookedFilter, date: { to: today } }, order: 'date' }),
  run: bookOccurrence,
  onRefused(occurrence, { book }, reason) {
    const { id, date, amount, category_name, trouble } = occurrence
    if (trouble === reason && wasCreatorNotified(book, occurrence)) return
    markFailureMessagesRead(book, occurrence)
    book.patch(timingDetail, id, { status: occurrenceStatuses.refused, trouble: reason })
    notifyCreator(book, occurrence, {
      title: `定时账单未能记账：${`${category_name} ${formatAmount(amount)}元`.trim()}`,
      text: [`日期：${date}`, `原因：${reason}`, '请在定时记账中修改或删除该期账单,修改后会自动重新记账。'],
      about_id: id,
    })
  },
}
