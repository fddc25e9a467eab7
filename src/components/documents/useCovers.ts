import { computed, reactive } from 'vue'
import { numFilterFour } from '@/common/numbers'
import { splitRemainder } from '@/common/splitRemainder'
import { callService } from '@/common/serviceClient'
import { FinanceServiceUrl } from '@/shared/services'
import type { PaymentSide } from './paymentSides'

type Field = 'is_pre_amount_offset' | 'is_petty_cash_offset'
/** What can pay a document besides money: as much as it holds. */
export interface Cover {
  field: Field
  name: string
  balance: string | number
  note: string
}

/** What covers a document of this total in place of money. At most one does. */
export function useCovers(side: PaymentSide, total: () => unknown, amount: () => unknown) {
  const covers = reactive({
    list: [] as Cover[],
    /** Which of them is on. */
    chosen: '' as Field | '',
    current: computed((): Cover | undefined => covers.list.find(({ field }) => field === covers.chosen)),
    /** What the amount and the cover leave open. */
    left: computed((): ReturnType<typeof splitRemainder> =>
      splitRemainder(total(), amount(), covers.current?.balance),
    ),
    /** An advance that holds as much as the document costs. */
    isEnough: computed(
      (): boolean =>
        covers.chosen === 'is_pre_amount_offset' && Number(covers.current?.balance) >= Number(total()),
    ),
    /** What is paid how, in words. */
    told: computed((): string => {
      const { current, left } = covers
      if (!current || amount() === '') return ''
      const part = (before: string, sum: number) => (sum > 0 ? `${before}${numFilterFour(sum)}元` : '')
      return (
        `${side.texts[1].amount} ${amount()}元` +
        part(`,抵扣${current.name}  `, left.covered) +
        part(`，${side.debt}  `, left.open)
      )
    }),
    find,
    turn(field: Field, on: number) {
      covers.chosen = on ? field : ''
    },
  })

  /** Asks what the counterparty and the employee of the document hold. */
  async function find({ payee_id, employee_id, employee_name }: Record<string, any>): Promise<void> {
    const { name, op_type } = side.advance
    const quiet = { refused: 'silent' } as const
    const [advance, pettyCash] = await Promise.all([
      callService(FinanceServiceUrl, 'GetPreReceivePayBalance', { payee_id, op_type }),
      side.fromPettyCash && Number(employee_id) > 0
        ? callService(
            FinanceServiceUrl,
            'GetLoanList',
            { pageSize: 10, pageIndex: 1, employee_id, loan_type: 2 },
            quiet,
          )
        : null,
    ])
    const all: Cover[] = [
      {
        field: 'is_pre_amount_offset',
        name,
        balance: advance?.Balance,
        note: `${name}余额 : ${advance?.Balance}`,
      },
      {
        field: 'is_petty_cash_offset',
        name: '备用金',
        balance: pettyCash?.total_torepaid_amount,
        note: `${employee_name}备用金余额 : ${pettyCash?.total_torepaid_amount}`,
      },
    ]
    // Where no answer comes, what was told before holds.
    const known = all.map((cover) =>
      cover.balance === undefined ? (covers.list.find(({ field }) => field === cover.field) ?? cover) : cover,
    )
    covers.list = known.filter(({ balance }) => Number(balance) > 0)
    if (!covers.current) covers.chosen = ''
  }
  return covers
}
