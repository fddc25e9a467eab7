import type { AttachmentRecord } from '@/shared/attachments'
import { FinanceServiceUrl } from '@/shared/services'
import { getPms } from '@/common/session'
import { useSave } from '@/components/save/useSave'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'

/** Money that went from one account to another. */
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

export function editTransfer(id: number | string) {
  if (!getPms('payment_account', 'transfer')) return toast('暂无转账权限')
  openPage('transferPayType', { id })
}

/** Deletes a transfer once the user has confirmed it; `then` follows a success. */
export function useDeleteTransfer(then: () => unknown) {
  const save = useSave({
    service: FinanceServiceUrl,
    action: 'DeletePayTypeTransfer',
    flags: ['sync_pay_type'],
    then,
  })
  return (transferId: number | string) =>
    save.remove({ fields: () => ({ transferId }), done: '删除转账成功' })
}
