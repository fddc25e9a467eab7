import { code, kind } from '../../books'

const counted = { ...code, empty: 1 }
const left = { ...code, empty: 0 }

/** What a book's flow of money counts. Debts would add to its totals alone: no money has moved for them. */
export const flowSetting = kind(
  'flowSetting',
  {
    show_income: counted,
    show_expenditure: counted,
    show_receivable: left,
    show_payable: left,
    show_prereceivable: counted,
    show_prepayable: counted,
  },
  { title: '财务明细配置', data: false },
)
