import { computed, reactive } from 'vue'
import { roundTo4Digits } from '@/common/numbers'
import { splitRemainder } from '@/common/splitRemainder'
import { callService } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import { loanTypes } from '@/shared/loans'
import { documentTypes } from '@/shared/documents'
import type { PaymentSide } from './paymentSides'

type Field = 'is_pre_amount_offset' | 'is_petty_cash_offset'
/** Money that can pay a document in place of an account: the counterparty's advance or the employee's petty cash. */
export interface OtherFund {
  field: Field
  name: string
  /** Undefined if it couldn't be loaded. */
  balance?: string | number
  note: string
}

/**
 * Provides the advance and the petty cash that can pay a document. At most one of them is used. `total` and `amount` return
 * the document's total and what is paid from accounts, in yuan.
 */
export function useOtherFunds(side: PaymentSide, total: () => unknown, amount: () => unknown) {
  const funds = reactive({
    list: [] as OtherFund[],
    /** The fund in use, or ''. */
    selected: '' as Field | '',
    current: computed((): OtherFund | undefined => funds.list.find(({ field }) => field === funds.selected)),
    /** What the fund covers and what remains open. */
    result: computed((): ReturnType<typeof splitRemainder> =>
      splitRemainder(total(), amount(), funds.current?.balance),
    ),
    /** Whether an advance is in use that covers the whole document. */
    isEnough: computed(
      (): boolean =>
        funds.selected === 'is_pre_amount_offset' && Number(funds.current?.balance) >= Number(total()),
    ),
    /** Text that says how much is paid in which way. */
    summary: computed((): string => {
      const { current, result } = funds
      if (!current || amount() === '') return ''
      const amountText = (label: string, sum: number) => (sum > 0 ? `${label}${roundTo4Digits(sum)}元` : '')
      return (
        `${side.texts[documentTypes.order].amount} ${amount()}元` +
        amountText(`,抵扣${current.name}  `, result.covered) +
        amountText(`，${side.debtLabel}  `, result.open)
      )
    }),
    loadBalances,
    select(field: Field, on: number) {
      funds.selected = on ? field : ''
    },
  })

  /** Loads the balances of the document's counterparty and employee. */
  async function loadBalances({ payee_id, employee_id, employee_name }: Record<string, any>): Promise<void> {
    const { name: advanceName, op_type } = side.advance
    const [advance, pettyCash] = await Promise.all([
      callService(FinanceServiceUrl, 'GetPreReceivePayBalance', { payee_id, op_type }),
      side.canUsePettyCash && Number(employee_id) > 0
        ? callService(
            FinanceServiceUrl,
            'GetLoanList',
            { pageSize: 10, pageIndex: 1, employee_id, loan_type: loanTypes.pettyCash },
            { refused: 'silent' },
          )
        : null,
    ])
    const loadedFunds: OtherFund[] = [
      {
        field: 'is_pre_amount_offset',
        name: advanceName,
        balance: advance?.Balance,
        note: `${advanceName}余额 : ${advance?.Balance}`,
      },
      {
        field: 'is_petty_cash_offset',
        name: '备用金',
        balance: pettyCash?.total_torepaid_amount,
        note: `${employee_name}备用金余额 : ${pettyCash?.total_torepaid_amount}`,
      },
    ]
    // If a request failed, the previous balance stays.
    const updatedFunds = loadedFunds.map((fund) =>
      fund.balance === undefined ? (funds.list.find(({ field }) => field === fund.field) ?? fund) : fund,
    )
    funds.list = updatedFunds.filter(({ balance }) => Number(balance) > 0)
    if (!funds.current) funds.selected = ''
  }
  return funds
}
