import type { ChargeRule } from '@/common/chargeRule'
import { getPms } from '@/common/session'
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

/** Opens the form of a new account for those who may add one. */
export function addAccount() {
  if (!getPms('payment_account', 'add')) return toast('暂无编辑支付账户权限')
  openPage('editorPayType', { paytype_id: 0, paytype_name: '' })
}
