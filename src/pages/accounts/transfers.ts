import type { AttachmentRecord } from '@/shared/attachments'
import { FinanceServiceUrl } from '@/shared/services'
import { getPms } from '@/common/session'
import { showMissingRight } from '@/common/sessionRefresh'
import { useSave } from '@/components/save/useSave'
import { openPage } from '@/shell/pages'

/** Transfer between two accounts. */
export interface Transfer {
  id: number | string
  paytype_id: number | string
  paytype_name: string
  transfer_paytype_id: number | string
  transfer_paytype_name: string
  amount: number | string
  charge_amount: number | string
  date: string
  add_time: string
  remark: string
  is_recyclebin?: number | string
  attach_list?: AttachmentRecord[]
}

/** Opens the form that edits the transfer `id`, or shows a message if the user lacks the right. */
export function openTransferForm(id: number | string) {
  if (!getPms('payment_account', 'transfer')) return showMissingRight('暂无转账权限')
  openPage('transferPayType', { id })
}

/** Returns a function `(transferId)` that deletes a transfer after a confirmation, and then calls `onDeleted`. */
export function useDeleteTransfer(onDeleted: () => unknown) {
  const save = useSave({
    service: FinanceServiceUrl,
    action: 'DeletePayTypeTransfer',
    flags: ['sync_pay_type'],
    afterSave: onDeleted,
  })
  return (transferId: number | string) =>
    save.remove({ fields: () => ({ transferId }), successMessage: '删除转账成功' })
}
