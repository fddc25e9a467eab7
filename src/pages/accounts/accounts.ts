import type { ChargeRule } from '@/common/chargeRule'
import { CategoryServiceUrl } from '@/shared/services'
import { getPms } from '@/common/session'
import { showMissingRight } from '@/common/sessionRefresh'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { openPage } from '@/shell/pages'

/** Account in a picker. */
export interface AccountItem {
  category_id: number | string
  category_name: string
  /** Id of its default charge rule; 0 for none. */
  charge_id: number | string
  charge_info?: ChargeRule | ''
}

/** Account with its balances. */
export interface AccountRow {
  paytype_id: number | string
  paytype_name: string
  balance: number | string
  balance_initial: number | string
  /** Name of its default charge rule. */
  charge_name: string
}

/** Loads all payment accounts of the book as a list for `<PagedList>`. `options` are further options of `usePagedList`. */
export const useAccounts = (options: Partial<ListOptions<AccountItem>> = {}) =>
  usePagedList({
    service: CategoryServiceUrl,
    action: 'GetCategoryList',
    rows: 'CategoryList',
    fields: () => ({ category_type: 'paytype' }),
    size: Infinity,
    flags: 'sync_pay_type',
    refused: { state: 'keep', toast: false },
    failed: 'silent',
    ...options,
  })

/** Opens the form for a new payment account, or shows a message if the user lacks the right. */
export function openNewAccountForm() {
  if (!getPms('payment_account', 'add')) return showMissingRight('暂无编辑支付账户权限')
  openPage('editorPayType', { paytype_id: 0, paytype_name: '' })
}
