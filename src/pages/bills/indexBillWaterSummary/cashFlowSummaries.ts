// Shows how the total balance of all accounts is made up. Bills with a negative amount count as the opposite direction. If
// there are any, they are listed separately.

type Sums = Record<string, unknown>
type LabelledFields = [text: string, field: string][]

interface CashFlowSummary {
  title: string
  total: string
  figures: [field: string, label: string][]
  plus: LabelledFields
  minus: LabelledFields
  /** Transfers from or to accounts that the user can't see. Only shown if there are any. */
  others: [field: string, label: string]
}

export const cashFlowSummaries: CashFlowSummary[] = [
  {
    title: '流入汇总',
    total: 'total_in_amount',
    figures: [
      ['total_income_amount', '收入账单(元)'],
      ['total_prereceivable_amount', '预收账单(元)'],
      ['total_investment_amount', '股东投资(元)'],
      ['total_balance_init', '支付账户初始总额(元)'],
    ],
    plus: [
      ['收入账单: ', 'income_amount_plus'],
      ['预收账单: ', 'prereceivable_amount_plus'],
      ['股东投资: ', 'investment_amount_plus'],
      ['支付账户初始总额: ', 'total_balance_init'],
    ],
    minus: [
      ['支出账单: ', 'expenditure_amount_minus'],
      ['预付账单: ', 'prepayable_amount_minus'],
      ['员工借款: ', 'loan_amount_minus'],
      ['备用金: ', 'petty_cash_amount_minus'],
    ],
    others: ['total_transfer_in_amount', '其他账户转入'],
  },
  {
    title: '流出汇总',
    total: 'total_out_amount',
    figures: [
      ['total_expense_amount', '支出账单(元)'],
      ['total_prepayable_amount', '预付账单(元)'],
      ['total_bonus_amount', '股东分红(元)'],
      ['total_loan_amount', '员工借款(元)'],
      ['total_petty_cash_amount', '备用金(元)'],
      ['total_charge_amount', '手续费(元)'],
    ],
    plus: [
      ['支出账单:', 'expenditure_amount_plus'],
      ['预付账单:', 'prepayable_amount_plus'],
      ['股东分红:', 'total_bonus_amount'],
      ['员工借款:', 'loan_amount_plus'],
      ['备用金:', 'petty_cash_amount_plus'],
      ['手续费:', 'total_charge_amount'],
    ],
    minus: [
      ['收入账单:', 'income_amount_minus'],
      ['预收账单:', 'prereceivable_amount_minus'],
      ['股东投资:', 'investment_amount_minus'],
    ],
    others: ['total_transfer_out_amount', '转到其他账户'],
  },
]

/** Returns the figures of a direction, for books without negative bills. */
export const summaryFigures = ({ figures, others: [field, label] }: CashFlowSummary, sums: Sums) =>
  [...figures, ...(Number(sums[field]) ? [[field, `${label}(元)`]] : [])].map(
    ([field, label]) => [sums[field!], label!] as [unknown, string],
  )

/** Returns the figures with a positive amount, for books with negative bills. */
export const positiveFigures = (
  { plus, others: [field, label] }: CashFlowSummary,
  sums: Sums,
): LabelledFields => (Number(sums[field]) ? [...plus, [`${label}: `, field]] : plus)

/** Formats each figure as its label and amount, with a comma between figures. */
export const formatFigures = (parts: LabelledFields, sums: Sums) =>
  parts.map(([text, field], place) => `${text}${sums[field] ?? 0}${parts[place + 1] ? ', ' : ''}`)

/**
 * Returns the lines of a text that explains how the balance is calculated. `has_minus_bill` is 1 if there are bills below 0.
 */
export const balanceNotes = ({ has_minus_bill }: Sums) =>
  has_minus_bill === 1
    ? [
        '说明：实时余额 = 总流入 - 总流出;',
        '总流入 = 收入正数 + 预收正数 + 投资正数 -（支出负数 + 预付负数 + 员工借款负数 + 备用金负数）+ 初始余额;',
        '总流出 = 支出正数 + 预付正数 + 分红正数 + 员工借款正数 + 备用金正数-（ 收入负数 + 预收负数 + 投资负数）+ 手续费;',
      ]
    : [
        '注：实时余额 = 初始余额 + 收入 - 支出 + 预收 - 预付 - 借款 - 备用金 + 股东投资 - 股东分红 - 收入手续费 - 预收手续费 - 股东投资手续费',
      ]
