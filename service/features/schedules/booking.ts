import type { Context } from '../../actions'
import {
  type Book,
  type Values,
  messageTypes,
  notify,
  pickFields,
  markMessagesRead,
  formatAmount,
} from '../../core'
import type { ScheduledJob } from '../../due'
import { enterBill } from '../../records/money/billEntry'
import { billSides } from '../../records/money/bills'
import { enterDebt } from '../../records/money/debtEntry'
import { debtSides } from '../../records/money/debts'
import { type Instalment, notBooked, states, template, timingDetail } from '../../records/money/schedules'

// What instalments become on their day: ordinary bills and debts, entered as forms enter them.

type Planned = Values<typeof template> &
  Pick<Instalment, 'timing_type' | 'date' | 'account_period'> &
  Partial<Pick<Instalment, 'timing_id'>>

const enterers: Record<number, (context: Context, fields: Planned) => { id: number }> = {
  1: (context, { amount: money, ...fields }) => enterBill(context, billSides.income, { ...fields, money }),
  2: (context, { amount: money, ...fields }) =>
    enterBill(context, billSides.expenditure, { ...fields, money }),
  3: (context, { detail: remark, ...fields }) =>
    enterDebt(context, debtSides.receivable, { ...fields, remark }),
  4: (context, { detail: remark, ...fields }) => enterDebt(context, debtSides.payable, { ...fields, remark }),
}
export const isTimed = (timing_type: unknown) => Number(timing_type) in enterers

/** Enters the record that was planned, as if its maker did so on a form. */
export function enterPlanned(context: Context, planned: Planned): { id: number } {
  const { timing_type, date, account_period, timing_id } = planned
  const answers = timing_id ? { ...planned.answers, entered: `${timing_id}` } : planned.answers
  const fields = { ...pickFields(template, planned), answers, timing_type, date, account_period }
  return enterers[timing_type]!(context, fields)
}

/** Nobody has to look after an instalment any more that could not be booked. */
export const settleTrouble = ({ unrestricted: whole }: Book, { id }: Pick<Instalment, 'id'>) =>
  markMessagesRead(whole, id, messageTypes.general)

/** Books an instalment, once: the record and the instalment's own state are written together. */
export function bookInstalment(instalment: Instalment, context: Context): void {
  const { id } = enterPlanned(context, instalment)
  context.book.patch(timingDetail, instalment.id, { status: states.booked, booked_id: id, trouble: '' })
  settleTrouble(context.book, instalment)
}

export const scheduledJob: ScheduledJob<(typeof timingDetail)['shape']> = {
  findDue: (book, today) =>
    book.all(timingDetail, { where: { status: notBooked, date: { to: today } }, order: 'date' }),
  run: bookInstalment,
  onRefused({ id, date, amount, category_name, trouble }, { book, user }, why) {
    if (trouble === why) return // its maker knows
    book.patch(timingDetail, id, { status: states.refused, trouble: why })
    notify(book, user.id, {
      title: `定时账单未能记账：${`${category_name} ${formatAmount(amount)}元`.trim()}`,
      text: [`日期：${date}`, `原因：${why}`, '请在定时记账中修改该期账单,之后会自动重新记账。'],
      about_id: id,
    })
  },
}
