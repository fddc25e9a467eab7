import { splitAttachments } from '@/shared/attachments'
import { bookSettings } from '@/common/companyCache'
import { isSameValue } from '@/common/numbers'
import { callService } from '@/common/serviceClient'
import { toast } from '@/shell/messages'
import type { Code } from '@/components/moneyForm/moneyForm'
import { type Entry, noAccount, pettyCash } from './entryForm'
import { categoryNames, pick } from './entryFields'
import type { Source } from './entrySides'

// What a bill takes over of the record that it is made from.

/** Takes over what the record behind the bill says. */
export async function loadSource(entry: Entry, { service, action, id, info, ...source }: Source) {
  const { form } = entry
  const reply = await callService(
    service,
    action,
    { [id]: entry.declare_id },
    { overlay: true, refused: ({ ReturnMessage }) => toast(ReturnMessage, 3000), failed: 'silent' },
  )
  const record: Record<string, any> | undefined = reply?.[info]
  if (!record) return

  const names = ['date', 'project_id', 'project_name', 'payee_id', 'payee_name', ...source.gives]
  // What is still open of it, where the service tells.
  const money = record.amount_balance ?? record.money
  Object.assign(form, pick(record, names), { money, detail: record[source.detail] })
  if (source.filed && Number(record.category_id)) {
    Object.assign(form, pick(record, categoryNames), { parent_id: 0, have_child: 0 })
    entry.choices.complete()
  }
  form.have_payee_project = Number(form.payee_project_id) > 0 ? 1 : 0
  entry.locked = { payee: !!form.payee_name, project: !!form.project_name }
  entry.attached = { pictures: splitAttachments(record.attach_list).pictures, files: [] }
  entry.custom.copy(record.attribute_list)
  entry.total_torepaid_amount = Number(record.petty_cash_amount) || 0
  if (entry.total_torepaid_amount > 0 && bookSettings().is_petty_cash_offset === 1) switchPettyCash(entry, 1)
}

/** Petty cash pays as much of a claim as there is: in an account's place when it covers the whole amount. */
export function switchPettyCash(entry: Entry, on: Code) {
  const { form, total_torepaid_amount } = entry
  entry.ready_money_switch = on
  if (on !== 1) {
    if (isSameValue(form.paytype_id, pettyCash.paytype_id)) Object.assign(form, noAccount)
  } else if (Number(form.money) <= total_torepaid_amount) Object.assign(form, pettyCash)
}
