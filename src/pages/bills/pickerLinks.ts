import { isSameValue } from '@/common/numbers'
import { openPartsEditor } from '@/components/payment/paymentParts'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { type BillEntry, pettyCashAccount } from './billEntryForm'

const refuse = (text: string) => toast(text)

/**
 * Returns two functions for the form of a bill. `account()` opens the picker for the account, or shows a message if the
 * account can't be changed. `parts()` opens the editor for the accounts and amounts of a split bill. The results are written
 * into the form.
 */
export function createPickerLinks(entry: BillEntry) {
  const { side, form } = entry
  return {
    account() {
      const { paytype_id, paytype_name } = form
      if (entry.isSplit) return refuse('多账户不可编辑支付账户')
      if (isSameValue(paytype_id, pettyCashAccount.paytype_id))
        return refuse(`${pettyCashAccount.paytype_name}不可编辑`)
      if (entry.relation_type > 0 && paytype_name === side.advanceAccount.name)
        return refuse(`${paytype_name}不可编辑`)
      openPage(
        'commonSelectPayType',
        entry.relation_type ? {} : { show_other: side.advanceAccount.show_other },
      )
    },
    parts() {
      openPartsEditor(form.payTypeMoneyList, side.splitPage)
    },
  }
}
