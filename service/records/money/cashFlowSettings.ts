import { int, defineKind } from '../../core'

const included = { ...int, default: 1 }
const excluded = { ...int, default: 0 }

/** What a book's cash flow report includes. Debts are excluded by default, because no money has moved for them. */
export const flowSetting = defineKind(
  'flowSetting',
  {
    show_income: included,
    show_expenditure: included,
    show_receivable: excluded,
    show_payable: excluded,
    show_prereceivable: included,
    show_prepayable: included,
  },
  { title: '财务明细配置', dataset: false },
)
