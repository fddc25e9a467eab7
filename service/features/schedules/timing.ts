import { type TimingRule, ruleModeLabels } from '../../../src/shared/timingRule'
import { type Actions, type Context, actionWithRight, viewAction } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  logOperation,
  pickFields,
  refuse,
  toReply,
  dryRun,
  formatAmount,
} from '../../core'
import { parseFields } from '../../core/fields'
import { createContextForUser } from '../../context'
import { answered } from '../../records/basics/answers'
import { dueDateOf } from '../../records/basics/dueDate'
import { counterparty } from '../../records/basics/counterparties'
import { bookInstalment, enterPlanned, isTimed, settleTrouble } from './booking'
import {
  type Instalment,
  notBooked,
  states,
  template,
  timing,
  timingDetail,
} from '../../records/money/schedules'
import { datesOf } from './rule'

/** The days of the rule that a request brings; its numbers count as they were typed. */
function scheduleOf(fields: RequestFields, today: string): string[] {
  const { rule_mode = '', frequency = '', day_of_week = '', repeat_day = '' } = fields
  const { start_time = '', end_time = '' } = parseFields(timing.shape, fields)
  const rule: TimingRule = { rule_mode, frequency, day_of_week, repeat_day, start_time, end_time }
  return datesOf(rule, today)
}

/** Plans a record for every day of a rule, or only tells the days. */
function saveTask(fields: RequestFields, context: Context) {
  const { book, db, today } = context
  const record = { ...timing.defaults, ...parseFields(timing.shape, fields) }
  const { timing_type, amount } = record
  if (!isTimed(timing_type)) refuse('请选择定时任务类型')
  if (!amount) refuse('输入金额不能为0')
  const dates = scheduleOf(fields, today)
  // What can't be entered on its day is better told now.
  const first = { ...record, date: dates[0]!, account_period: '' }
  const trouble = dryRun(db, () => enterPlanned(context, first))
  if (trouble) refuse(trouble)
  if (fields.submit_type !== '2')
    return { timing_data: JSON.stringify(dates.map((date) => ({ date, amount: formatAmount(amount) }))) }

  const task = book.save(timing, fields)
  const planned = { ...pickFields(template, task), timing_id: task.id, timing_type }
  const party = timing_type > 2 ? book.find(counterparty, task.payee_id) : undefined
  const side = timing_type === 3 ? 'receivable' : 'payable'
  for (const date of dates)
    book.save(timingDetail, { ...planned, date, account_period: party && dueDateOf(party, side, date) })
  return { id: task.id }
}

/** What instalments come to: all of them, and those that are still to be booked. Counts are numbers, no money. */
function totalsOf(book: Book, where: { timing_id: number | number[] }) {
  const all = book.totals(timingDetail, { where }, 'amount')
  const open = book.totals(timingDetail, { where: { ...where, status: notBooked } }, 'amount')
  return {
    total_amount: formatAmount(all.amount),
    amount_balance: formatAmount(open.amount),
    total_times: all.count,
    times_balance: open.count,
  }
}

const stateTexts = { [states.waiting]: '待执行', [states.booked]: '已记账' }

const shownInstalment = (instalment: Instalment) => ({
  ...toReply(timingDetail, instalment),
  status_cn: stateTexts[instalment.status] ?? `未记账：${instalment.trouble}`,
})

/** The state of each task: what it could not book comes first. */
function taskStates(book: Book, tasks: number[]): (timing_id: number) => string {
  const left = book.selectFields(
    timingDetail,
    { where: { timing_id: tasks, status: notBooked } },
    'timing_id',
    'status',
  )
  return (id) => {
    const own = left.filter(({ timing_id }) => timing_id === id)
    const refused = own.filter(({ status }) => status === states.refused).length
    return refused ? `${refused}期未能记账` : own.length ? '待执行' : '已完成'
  }
}

function saveInstalment({ detail_id, ...fields }: RequestFields, context: Context) {
  const { book, db, today } = context
  const { timing_id, timing_type } = book.get(timingDetail, detail_id)
  const own = { timing_id, timing_type, status: states.waiting, booked_id: 0, trouble: '' }
  // The forms send a charge only while there is one.
  const charge = { charge_id: fields.charge_id ?? 0, charge_amount: fields.charge_amount ?? 0 }
  const saved = book.save(timingDetail, { ...fields, ...charge, ...own }, detail_id)
  if (!saved.amount) refuse('输入金额不能为0')
  if (!saved.date) refuse('账单日期不能为空')
  settleTrouble(book, saved)
  logOperation(book, '修改定时账单', `${saved.date} ${formatAmount(saved.amount)}元`)
  // Its day may have come, or it has waited for this change.
  if (saved.date <= today)
    return bookInstalment(saved, createContextForUser(saved.user_id, book.unrestricted, context))
  const trouble = dryRun(db, () => enterPlanned(context, saved))
  if (trouble) refuse(trouble)
}

export const FinanceService = {
  SaveTiming: actionWithRight('timing_list.add', saveTask),

  GetTimingList: actionWithRight('timing_list.show', ({ timing_type, ...page }, { book }) => {
    const { rows, count } = book.list(timing, { where: { timing_type }, page })
    const all = book.ids(timing, { where: { timing_type } })
    const stateOf = taskStates(
      book,
      rows.map(({ id }) => id),
    )
    return {
      RecordCount: count,
      ...totalsOf(book, { timing_id: all }),
      TimingList: rows.map((task) => ({
        ...toReply(timing, task),
        rule_mode_cn: ruleModeLabels[task.rule_mode],
        status_cn: stateOf(task.id),
      })),
    }
  }),

  GetTimingDetailList: actionWithRight(
    ['timing_list.show', 'timing_list.view'],
    (fields, { book, hasRight }) => {
      const task = book.get(timing, fields.timing_id)
      const where = { timing_id: task.id }
      const { rows, count } = book.list(timingDetail, { where, order: 'date', page: fields })
      const { rule_mode, frequency, day_of_week, repeat_day, start_time, end_time } = task
      return {
        RecordCount: count,
        ...totalsOf(book, where),
        rule_mode,
        frequency,
        day_of_week,
        repeat_day,
        start_time,
        end_time,
        delete: Number(allowedActions(book, timing, task, hasRight).delete),
        DetailList: rows.map(shownInstalment),
      }
    },
  ),

  GetTimingDetailInfo: viewAction(timingDetail, 'detail_id', (instalment, { book, hasRight }) => ({
    DetailInfo: {
      ...shownInstalment(instalment),
      ...answered(book)(instalment),
      // Tasks book through one account, and settle nothing.
      relation_type: 0,
      is_merge_parent: 0,
      action_list: allowedActions(book, timingDetail, instalment, hasRight),
    },
  })),

  SaveTimingDetail: actionWithRight('timing_list.edit', saveInstalment),

  DeleteTimingDetail: actionWithRight('timing_list.delete', ({ detail_id }, { book }) => {
    const { id, date, amount } = book.get(timingDetail, detail_id)
    book.remove(timingDetail, id)
    settleTrouble(book, { id })
    logOperation(book, '删除定时账单', `${date} ${formatAmount(amount)}元`)
  }),

  /** What the task has booked stays, with the instalments that tell of it. */
  DeleteTiming: actionWithRight('timing_list.delete', ({ timing_id }, { book }) => {
    const { id } = book.get(timing, timing_id)
    const waiting = book.unrestricted.all(timingDetail, { where: { timing_id: id, status: notBooked } })
    for (const instalment of waiting) {
      book.unrestricted.remove(timingDetail, instalment.id)
      settleTrouble(book, instalment)
    }
    book.remove(timing, id)
  }),
} satisfies Actions
