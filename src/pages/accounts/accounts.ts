import type { ChargeRule } from '@/common/chargeRule'
import { CategoryServiceUrl } from '@/shared/services'
import { getPms } from '@/common/session'
import { type ListOptions, usePagedList } from '@/components/pagedList/usePagedList'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'

/** An account as pickers list it. */
export interface AccountItem {
  category_id: number | string
  category_name: string
  /** The account's default handling-charge rule; 0 when it has none. */
  charge_id: number | string
  charge_info?: ChargeRule | ''
}

/** An account with its balance. */
export interface AccountRow {
  paytype_id: number | string
  paytype_name: string
  balance: number | string
  balance_initial: number | string
  /** The name of its default handling-charge rule. */
  charge_name: string
}

/** All accounts of the book, to choose from; a changed one reloads them. */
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

/** Opens the form of a new account for those who may add one. */
export function addAccount() {
  if (!getPms('payment_account', 'add')) return toast('暂无编辑支付账户权限')
  openPage('editorPayType', { paytype_id: 0, paytype_name: '' })
}
