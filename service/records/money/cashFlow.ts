import { int, defineKind } from '../../core'

const counted = { ...int, default: 1 }
const left = { ...int, default: 0 }

/** What a book's flow of money counts. Debts would add to its totals alone: no money has moved for them. */
export const flowSetting = defineKind(
  'flowSetting',
  {
    show_income: counted,
    show_expenditure: counted,
    show_receivable: left,
    show_payable: left,
    show_prereceivable: counted,
    show_prepayable: counted,
  },
  { title: '财务明细配置', dataset: false },
)
