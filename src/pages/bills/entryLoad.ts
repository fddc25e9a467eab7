import { splitAttachments } from '@/common/attachments'
import { type CategoryItem, bookSettings, categoryRows, toItem } from '@/common/companyRecords'
import { same } from '@/common/numbers'
import { ask } from '@/common/serviceClient'
import { toast } from '@/shell/messages'
import { type Code, type Entry, noAccount, pettyCash } from './entryForm'
import { categoryNames, pick } from './entryFields'
import type { Source } from './entrySides'

// What an entry page asks for when it opens. The replies come in any order, and none undoes another.

type Row = Record<string, any>

export function chooseCategory({ form }: Entry, { value, label, id = 0, have_child = 0 }: CategoryItem) {
  const category = { category_id: value, category_name: label, parent_id: id, have_child }
  Object.assign(form, category, { category_id2: 0, category_name2: '' })
}

/** A loaded record names its category; the list knows the rest of it. Whichever comes last calls this. */
export function completeCategory({ form, categories }: Entry) {
  const found = categories.find(({ value }) => same(value, form.category_id))
  if (found) Object.assign(form, { parent_id: found.id, have_child: found.have_child })
}

/** Loads the lists that a bill is filled from; a new one starts with their defaults where it has nothing yet. */
export function loadLists(entry: Entry) {
  const { side, form } = entry
  const listOf = async (type: string) => (await categoryRows(type, { status: 1 })) ?? []
  const defaultOf = (rows: Row[], held: Code) =>
    entry.id || Number(held) ? undefined : rows.findLast(({ is_default }) => same(is_default, 1))

  void listOf(side.categories).then((rows) => {
    if (rows.length) entry.categories = rows.map(toItem)
    const found = defaultOf(rows, form.category_id)
    if (found) chooseCategory(entry, toItem(found))
    completeCategory(entry)
  })
  void listOf('paytype').then((rows) => {
    const found = defaultOf(rows, form.paytype_id)
    if (!found) return
    Object.assign(form, { paytype_id: found.category_id, paytype_name: found.category_name })
    if (side.what === '收入') void entry.charge.ofAccount(found.category_id)
  })
  void listOf('sponsor').then((rows) => {
    const found = defaultOf(rows, form.sponsor_id)
    if (found) Object.assign(form, { sponsor_id: found.category_id, sponsor_name: found.category_name })
  })
}

/** Takes over what the record behind the bill says. */
export async function loadSource(entry: Entry, { service, action, id, info, ...source }: Source) {
  const { form } = entry
  const reply = await ask(
    service,
    action,
    { [id]: entry.declare_id },
    { overlay: true, refused: ({ ReturnMessage }) => toast(ReturnMessage, 3000), failed: 'silent' },
  )
  const record: Row | undefined = reply?.[info]
  if (!record) return

  const names = ['date', 'project_id', 'project_name', 'payee_id', 'payee_name', ...source.gives]
  Object.assign(form, pick(record, names), { money: record[source.amount], detail: record[source.detail] })
  if (source.filed && Number(record.category_id)) {
    Object.assign(form, pick(record, categoryNames), { parent_id: 0, have_child: 0 })
    completeCategory(entry)
  }
  entry.old_payee_id = form.payee_id
  form.have_payee_project = Number(form.payee_project_id) > 0 ? 1 : 0
  entry.locked = { payee: !!form.payee_name, project: !!form.project_name }
  entry.attached = { pictures: splitAttachments(record.attach_list).pictures, files: [] }
  entry.custom.copy(record.attribute_list)
  entry.total_torepaid_amount = Number(record.petty_cash_amount) || 0
  if (entry.total_torepaid_amount > 0 && same(bookSettings().is_petty_cash_offset, 1))
    switchPettyCash(entry, 1)
}

/** Petty cash pays as much of a claim as there is: in an account's place when it covers the whole amount. */
export function switchPettyCash(entry: Entry, on: Code) {
  const { form, total_torepaid_amount } = entry
  entry.ready_money_switch = on
  if (!same(on, 1)) {
    if (same(form.paytype_id, pettyCash.paytype_id)) Object.assign(form, noAccount)
  } else if (Number(form.money) <= total_torepaid_amount) Object.assign(form, pettyCash)
}
