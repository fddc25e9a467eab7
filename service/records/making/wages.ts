import { code, date, idOf, kind, money, price, quantity, text } from '../../books'

// What the company owes its staff for their work. The desktop edition makes the sheets; here they are read.

const common = {
  employee_id: idOf('employee'),
  employee_name: text,
  project_id: idOf('project'),
  project_name: text,
  date,
  amount: money,
  remark: text,
}
/** 1 still to be paid, 2 paid. */
const payable = { ...common, status: { ...code, empty: 1 } }

/** Somebody's line of a month's payroll sheet. */
export const payroll = kind(
  'payroll',
  { ...payable, year_month: text, name: text, paid_amount: money, amount_balance: money },
  {
    title: '工资',
    data: 'wages',
    module: 'payroll_list',
    search: ['employee_name', 'name'],
    derive: ({ amount, paid_amount }) => ({
      amount_balance: amount - paid_amount,
      status: paid_amount >= amount ? 2 : 1,
    }),
  },
)

/** Work paid by the piece or by the hour: 1 on a payroll sheet, 2 not yet. */
const work = { ...common, product_name: text, unit_price: price, status: { ...code, empty: 2 } }
export const piecework = kind(
  'piecework',
  { ...work, piece_quantity: quantity },
  {
    title: '计件工资',
    data: 'wages',
    module: 'payroll_list',
    search: ['employee_name', 'product_name', 'remark'],
  },
)
export const timework = kind(
  'timework',
  { ...work, work_hour: quantity },
  {
    title: '计时工资',
    data: 'wages',
    module: 'payroll_list',
    search: ['employee_name', 'product_name', 'remark'],
  },
)

/** Somebody's share in what was sold or fitted. */
export const commission = kind(
  'commission',
  { ...payable, data_type_cn: text },
  { title: '提成', data: 'wages', module: 'payroll_list', search: ['employee_name', 'remark'] },
)
