import { type PageName, openPage } from '@/shell/pages'

/** Whom something is done for. The pages above start with these figures. */
export interface Member {
  id: number | string
  customer_name: string
  balance: number | string
  integral: number | string
}

interface Way {
  text: string
  /** The picture of the function that it is most like. */
  picture: number
  page: PageName
  /** What the page has to know besides whom it is about. */
  query?: (member: Member) => Record<string, string | number>
}

/** What can be done for a member: the cashier desk, the chooser and the member's own page all offer it. */
export const memberWays = {
  collect: {
    text: '快速收款',
    picture: 2201002,
    page: 'memberFastPayment',
    query: ({ balance, integral }) => ({ balance, integral }),
  },
  usePackage: { text: '套餐消费', picture: 2202005, page: 'memberPackagePayment' },
  sell: {
    text: '销售开单',
    picture: 2202001,
    page: 'memberOrderPayment',
    query: () => ({ op_type: 1, order_from: "''", salesId: 0 }),
  },
  recharge: {
    text: '余额充值',
    picture: 2202004,
    page: 'memberRechargeBalance',
    query: ({ balance }) => ({ balance }),
  },
  packages: { text: '我的套餐', picture: 2201004, page: 'memberMyPackageList' },
  credit: { text: '积分管理', picture: 2202003, page: 'memberMyCreditList' },
  balance: { text: '余额管理', picture: 2202002, page: 'memberMyBalanceList' },
} satisfies Record<string, Way>

export function takeWay({ page, query }: Way, member: Member): void {
  openPage(page, { ...query?.(member), payee_id: member.id, payee_name: member.customer_name })
}

/** The operations that the chooser forwards a member to, by the `member_type` of its query. */
export const chosenFor: Record<string, Way> = {
  1: memberWays.collect,
  2: memberWays.usePackage,
  3: memberWays.sell,
}
