import { isSameValue } from '@/common/numbers'
import { openPartsEditor } from '@/components/payment/paymentParts'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { type BillEntry, pettyCashAccount } from './billEntryForm'

const refuse = (text: string) => toast(text)

/**
 * Returns functions that open the pickers for the account and for the parts of a split bill. The pickers write their results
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
