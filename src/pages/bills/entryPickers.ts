import { isSameValue } from '@/common/numbers'
import { editParts } from '@/components/payment/parts'
import { toast } from '@/shell/messages'
import { openPage } from '@/shell/pages'
import { type Entry, pettyCash } from './entryForm'

const refuse = (text: string) => toast(text)

/** What the form's own rows open. Each picker writes its choice into the form. */
export function pickersOf(entry: Entry) {
  const { side, form } = entry
  return {
    account() {
      const { paytype_id, paytype_name } = form
      if (entry.merged) return refuse('多账户不可编辑支付账户')
      if (isSameValue(paytype_id, pettyCash.paytype_id)) return refuse(`${pettyCash.paytype_name}不可编辑`)
      if (entry.relation_type > 0 && paytype_name === side.advance.name)
        return refuse(`${paytype_name}不可编辑`)
      openPage('commonSelectPayType', entry.relation_type ? {} : { show_other: side.advance.show_other })
    },
    parts() {
      editParts(form.payTypeMoneyList, side.splitEditor)
    },
  }
}
