import type { Flag } from '@/shared/flagNames'
import type { Offset } from '@/components/parties/offsets'

/** One way to set two balances with a counterparty off against each other. */
export interface OffsetKind {
  title: string
  /** What the picker of counterparties has to know. */
  query: { add_type: string; comeType: 5 | 6 | 7 | 8 }
  /** Nothing is chosen of open bills: the amount is typed. */
  typed?: true
  /** The bills that it makes are filed. */
  income?: true
  expense?: true
  /** They go through an account. */
  account?: true
  flags: Flag[]
}

export const offsetKinds: Record<Offset, OffsetKind> = {
  PreReceivable_HG_Receivable: {
    title: '预收款对冲应收款',
    query: { add_type: 'prereceivable_hg_receivable', comeType: 5 },
    income: true,
    flags: ['advance_sync', 'sync_receivable', 'sync_income_bill'],
  },
  PreReceivable_HG_PrePayable: {
    title: '预收款对冲预付款',
    query: { add_type: 'prereceivable_hg_prepayable', comeType: 6 },
    typed: true,
    flags: ['advance_sync', 'prepay_manage', 'prepay_sync'],
  },
  PrePayable_HG_Payable: {
    title: '预付款对冲应付款',
    query: { add_type: 'prepayable_hg_payable', comeType: 7 },
    expense: true,
    flags: ['prepay_manage', 'prepay_sync', 'sync_pay', 'sync_spend_bill'],
  },
  Receivable_HG_Payable: {
    title: '应收款对冲应付款',
    query: { add_type: 'receivable_hg_payable', comeType: 8 },
    income: true,
    expense: true,
    account: true,
    flags: ['sync_receivable', 'sync_pay', 'sync_income_bill', 'sync_spend_bill'],
  },
}

/** What pickers write of the categories of both bills. */
export const noCategories = {
  income_type_id: 0 as number | string,
  income_type_name: '',
  income_parent_id: 0 as number | string,
  income_have_child: 0 as number | string,
  category_id2: 0 as number | string,
  category_name2: '',
  spend_type_id: 0 as number | string,
  spend_type_name: '',
  spend_parent_id: 0 as number | string,
  spend_have_child: 0 as number | string,
  category_id3: 0 as number | string,
  category_name3: '',
}
export type OffsetCategories = typeof noCategories

/** The fields under which the bills of an offset are filed. */
export function filedUnder({ income, expense }: OffsetKind, form: OffsetCategories) {
  const received = {
    category_id: form.income_type_id,
    category_name: form.income_type_name,
    category_id2: form.category_id2,
    category_name2: form.category_name2,
  }
  const paid = {
    category_id: form.spend_type_id,
    category_name: form.spend_type_name,
    category_id2: form.category_id3,
    category_name2: form.category_name3,
  }
  if (!income || !expense) return income ? received : expense ? paid : {}
  return {
    income_category_id: received.category_id,
    income_category_name: received.category_name,
    income_category_id2: received.category_id2,
    income_category_name2: received.category_name2,
    expenditure_category_id: paid.category_id,
    expenditure_category_name: paid.category_name,
    expenditure_category_id2: paid.category_id2,
    expenditure_category_name2: paid.category_name2,
  }
}
