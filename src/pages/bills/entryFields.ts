import { joinAttachments } from '@/shared/attachments'
import { isSameValue } from '@/common/numbers'
import { instalmentFields } from '@/components/moneyForm/instalments'
import { noCategory } from '@/components/moneyForm/moneyForm'
import { partsOf, totalOf } from '@/components/payment/parts'
import { type Entry, type EntryForm, noAccount, offsets, pettyCash } from './entryForm'
import type { Side } from './entrySides'

export const categoryNames = ['category_id', 'category_name', 'category_id2', 'category_name2'] as const
export const accountNames = ['paytype_id', 'paytype_name'] as const
/** What every way to enter a bill has in common. */
const names = [
  'is_need_invoice',
  'detail',
  'sponsor_id',
  'sponsor_name',
  'payee_id',
  'payee_name',
  'payee_project_id',
  'payee_project_name',
  'project_id',
  'project_name',
  'department_id',
  'department_name',
] as const

export const pick = <T extends object, Name extends keyof T>(from: T, names: readonly Name[]) =>
  Object.fromEntries(names.map((name) => [name, from[name]])) as Pick<T, Name>

/** The request that saves a bill over one account or several. */
export function savedFields(entry: Entry) {
  const { side, form, declare_id, relation_type, custom } = entry
  return {
    [side.date]: form.date,
    ...pick(form, names),
    tags: form.tags,
    ...(entry.mode === 1 ? overOneAccount(entry) : overAccounts(form)),
    ...joinAttachments(entry.attached),
    ...(declare_id > 0 && { relation_id: declare_id, relation_type }),
    is_receivablepayable_offset: offsets(form) ? 1 : undefined,
    is_duplicate_bill_judgment: 1,
    ...custom.fields(),
  }
}

function overOneAccount(entry: Entry) {
  const { side, form, id, copy, relation_type, ready_money_switch, charge } = entry
  return {
    [side.id]: copy ? 0 : id || undefined,
    money: form.money,
    ...pick(form, [...categoryNames, ...accountNames]),
    ...charge.fields(),
    bad_amount: relation_type === 1 && Number(form.bad_amount) > 0 ? form.bad_amount : undefined,
    ...(side.what === '支出' && { is_petty_cash_offset: ready_money_switch === 1 ? 1 : 2 }),
    // As the form has told.
    petty_cash_amount:
      !id && ready_money_switch === 1 ? Math.min(Number(form.money), entry.total_torepaid_amount) : undefined,
  }
}

function overAccounts({ payTypeMoneyList: parts }: EntryForm) {
  const paytype_list = partsOf(parts).map((part) => ({
    ...pick(part, accountNames),
    money: part.bill_money,
    charge_id: part.charge_id,
    charge_amount: part.charge_money,
    ...pick(part, categoryNames),
  }))
  const category = { category_id: 0, category_name: '多类别', category_id2: 0, category_name2: '' }
  return { money: totalOf(parts), ...category, paytype_list }
}

/** What the page with the instalments goes on with. */
export const dividedBase = ({ side, form, attached, custom, ...entry }: Entry) => ({
  ...instalmentFields(entry),
  money: form.money,
  [side.date]: form.date,
  ...pick(form, [...names, ...categoryNames, ...accountNames]),
  tags: form.tags,
  ...joinAttachments(attached),
  attributeFormData: custom.list(),
})

/** What the form takes over of a loaded bill. */
export function loadedForm(bill: Record<string, any>, side: Side, copy: boolean): Partial<EntryForm> {
  return {
    ...pick(bill as EntryForm, ['money', 'tags', ...names, ...categoryNames, ...accountNames]),
    date: bill[side.date],
    have_payee_project: Number(bill.payee_project_id) > 0 ? 1 : 0,
    // A copy has no parts, and no claim whose employee could pay it.
    ...(copy && bill.is_merge_parent === 1 && noCategory),
    ...(copy && isSameValue(bill.paytype_id, pettyCash.paytype_id) && noAccount),
  }
}
