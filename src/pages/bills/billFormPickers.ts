import { isSameValue } from '@/common/numbers'
import { openPartsEditor } from '@/components/payment/paymentParts'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { type BillEntry, pettyCashAccount } from './billEntryForm'

const refuse = (text: string) => toast(text)

/**
 * Returns functions that open pickers for the form of a bill:
 * - `openAccountPicker()` for the account. Shows a message instead if the account can't be changed.
 * - `openSplitEditor()` for the accounts and amounts of a split bill.
 */
export function billFormPickers(entry: BillEntry) {
  const { side, form } = entry
  return {
    openAccountPicker() {
      const { paytype_id: accountId, paytype_name: accountName } = form
      const isMadeFromRecord = entry.relation_type > 0
      if (entry.isSplit) return refuse('多账户不可编辑支付账户')
      if (isSameValue(accountId, pettyCashAccount.paytype_id))
        return refuse(`${pettyCashAccount.paytype_name}不可编辑`)
      if (isMadeFromRecord && accountName === side.advanceAccount.name)
        return refuse(`${accountName}不可编辑`)
      // `show_other` adds the account with which a counterparty's advance pays the bill.
      openPage('commonSelectPayType', isMadeFromRecord ? {} : { show_other: side.advanceAccount.show_other })
    },
    openSplitEditor() {
      openPartsEditor(form.payTypeMoneyList, side.splitPage)
    },
  }
}
