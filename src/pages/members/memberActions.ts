import { documentTypes } from '@/shared/documents'
import { type PageName, openPage } from '@/shell/pages'

/** The member of an action. */
export interface Member {
  id: number | string
  customer_name: string
  balance: number | string
  integral: number | string
}

interface MemberAction {
  text: string
  /** Number of the picture in /static/home_icon. */
  picture: number
  page: PageName
  /** Further query of the page. The member's id and name are always added. */
  query?: (member: Member) => Record<string, string | number>
}

/** Actions for a member, offered on the cashier page and on the member's detail page. */
export const memberActions = {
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
    query: () => ({ op_type: documentTypes.order, order_from: "''", salesId: 0 }),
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
} satisfies Record<string, MemberAction>

/** Opens the page of an action, for this member. */
export function openMemberAction({ page, query }: MemberAction, member: Member): void {
  openPage(page, { ...query?.(member), payee_id: member.id, payee_name: member.customer_name })
}

/** Which action follows the selection of a member (`member_type` in the query of the picker). */
export const memberSelectionTypes = { collect: 1, usePackage: 2, sell: 3 } as const
/** The actions that follow the selection of a member, by `member_type`. */
export const actionsByMemberType: Record<string, MemberAction> = {
  [memberSelectionTypes.collect]: memberActions.collect,
  [memberSelectionTypes.usePackage]: memberActions.usePackage,
  [memberSelectionTypes.sell]: memberActions.sell,
}
