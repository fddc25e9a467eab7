import { splitAttachments } from '@/shared/attachments'
import { bookSettings } from '@/common/companyCache'
import { isSameValue } from '@/common/numbers'
import { callService } from '@/common/serviceClient'
import { toast } from '@/shell/messages'
import type { NumericValue } from '@/components/moneyForm/moneyForm'
import { type BillEntry, noAccount, pettyCashAccount } from './billEntryForm'
import { categoryFields, pickFields } from './billRequestFields'
import type { BillSource } from './billEntrySides'

/**
 * Loads the debt or expense claim that a new bill pays, and copies its data to `entry.form`.
 * - `entry.declare_id`: id of the debt or expense claim. Don't call this function if it is 0: the user would see an error.
 * - `source`: the action that loads the debt or expense claim, and the fields to copy.
 * - Also copies pictures and custom fields. The user can't change a copied counterparty or project.
 * - Switches on payment by petty cash if the claim's employee has some and the setting `is_petty_cash_offset` is 1.
 * - If loading fails, the bill doesn't change.
 */
export async function loadBillSource(entry: BillEntry, source: BillSource) {
  const { service, action, idField, infoField } = source
  const { form, declare_id: sourceId } = entry
  const reply = await callService(
    service,
    action,
    { [idField]: sourceId, in_effect: 1 },
    { overlay: true, refused: ({ ReturnMessage }) => toast(ReturnMessage, { ms: 3000 }), failed: 'silent' },
  )
  const record: Record<string, any> | undefined = reply?.[infoField]
  if (!record) return

  const fieldNames = ['date', 'project_id', 'project_name', 'payee_id', 'payee_name', ...source.copiedFields]
  // Other bills may have paid a part already, or will once they are approved. So the bill starts with the rest.
  const money = record.amount_to_settle ?? record.amount_balance ?? record.money
  Object.assign(form, pickFields(record, fieldNames), { money, detail: record[source.detailField] })
  entry.sourceDate = form.date
  if (source.hasBillCategory && Number(record.category_id)) {
    Object.assign(form, pickFields(record, categoryFields), { parent_id: 0, have_child: 0 })
    entry.choices.fillCategoryDetails() // replaces both zeros by the values of the category
  }
  form.have_payee_project = Number(form.payee_project_id) > 0 ? 1 : 0 // shows the row for the sub-unit
  entry.locked = { payee: !!form.payee_name, project: !!form.project_name }
  entry.attached = { pictures: splitAttachments(record.attach_list).pictures, files: [] }
  entry.customFields.copyAnswers(record.attribute_list)

  const availablePettyCash = Number(record.petty_cash_amount) || 0
  entry.total_torepaid_amount = availablePettyCash
  const usesPettyCashByDefault = bookSettings().is_petty_cash_offset === 1
  if (availablePettyCash > 0 && usesPettyCashByDefault) setPettyCashSwitch(entry, 1)
}

/**
 * Switches payment by petty cash on (`value` 1) or off (other values). This can also change the selected account:
 * - on: petty cash becomes the account if it covers the whole bill. Otherwise, the selected account stays.
 * - off: if petty cash is the account, it is deselected. The user has to select another account.
 */
export function setPettyCashSwitch(entry: BillEntry, value: NumericValue) {
  const { form, total_torepaid_amount: availablePettyCash } = entry
  entry.ready_money_switch = value
  if (value !== 1) {
    if (isSameValue(form.paytype_id, pettyCashAccount.paytype_id)) Object.assign(form, noAccount)
  } else if (Number(form.money) <= availablePettyCash) Object.assign(form, pettyCashAccount)
}
