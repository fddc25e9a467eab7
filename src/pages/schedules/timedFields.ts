import type { Ref } from 'vue'
import { type FormAttachments, joinAttachments, unfinishedUpload } from '@/shared/attachments'
import type { TimingRule } from '@/shared/timingRule'
import type { AttributeForm } from '@/components/attributeForm/useAttributeForm'
import type { HandlingCharge } from '@/components/handlingCharge/useHandlingCharge'
import { leaveToShareholders } from '@/components/moneyForm/equity'
import { bookChecks, lacks, type MoneyForm } from '@/components/moneyForm/moneyForm'
import { choiceFields } from '@/components/rows/records'
import type { Check } from '@/components/save/useSave'
import type { TimedSide } from './timedSides'

// What the form of a timed record takes over, checks, saves, and hands to the preview of its task.

interface Entry {
  side: TimedSide
  instalment: boolean
  form: MoneyForm & {
    amount: number | string
    account_period: string
    detail: string
    tags: string
    rule: TimingRule
  }
  charge?: HandlingCharge
  custom: AttributeForm
  attached: Ref<FormAttachments>
}

const common = [
  'is_need_invoice',
  'detail',
  ...choiceFields('category', 'payee', 'payee_project', 'project', 'department'),
]
/** What only bills have. */
const ofBills = [...choiceFields('paytype', 'sponsor'), 'category_id2', 'category_name2']
const pick = (from: object, names: readonly string[]) =>
  Object.fromEntries(names.map((name) => [name, (from as Record<string, unknown>)[name]]))

/** What the form takes over of a loaded instalment, or of a payable that a task is to repeat. */
export function takenOver(info: Record<string, any>) {
  const given = pick(info, [...common, ...ofBills, 'amount', 'date', 'account_period', 'tags'])
  return {
    ...Object.fromEntries(Object.entries(given).filter(([, value]) => value !== undefined)),
    detail: info.detail || info.remark || '',
    have_payee_project: Number(info.payee_project_id) > 0 ? 1 : 0,
    merged: info.is_merge_parent === 1,
    relation_type: Number(info.relation_type) || 0,
  }
}

/** The request that saves an instalment, without its files. */
export const savedFields = ({ side, form, charge, custom }: Entry) => ({
  ...pick(form, common),
  amount: form.amount,
  date: form.date,
  ...(side.bill ? pick(form, ofBills) : { account_period: form.account_period }),
  ...(side.timing_type === 1 && { tags: form.tags }),
  ...charge?.fields(),
  ...custom.fields(),
})

/** What the preview of the task goes on with. */
export const handedOver = ({ side, form, charge, custom, attached }: Entry) => ({
  ...form.rule,
  ...pick(form, common),
  money: form.amount,
  ...(side.bill ? pick(form, ofBills) : Object.fromEntries(ofBills.map((name) => [name, '']))),
  ...zeros(charge?.fields()),
  ...joinAttachments(attached.value, { picturesOnly: true }),
  attributeFormData: custom.list(),
})
const zeros = (charge?: object) =>
  charge && Object.fromEntries(Object.entries(charge).map(([name, value]) => [name, value ?? 0]))

/** What can stop the form, by name. */
function checks({ side, form, charge, custom, attached }: Entry) {
  const { what, bill } = side
  const amount = Number(form.amount) || 0
  const asked = bookChecks(form)
  return {
    amount: [bill ? amount <= 0 : amount === 0, '输入金额不能为0'],
    category: [lacks(form, 'category'), bill ? `${what}分类不能为空` : `请选择${what}类型`],
    equity: [form.category_name === bill?.equity.category, () => leaveToShareholders(bill!.equity)],
    account: [lacks(form, 'paytype'), '支付账户不能为空'],
    date: [!form.date, bill ? '提交账单时间不能为空' : '账单日期不能为空'],
    wholeDate: [!/^\d{4}-\d\d-\d\d/.test(form.date), '时间格式有误,请重新选择时间'],
    handler: what === '支出' ? [lacks(form, 'sponsor'), '经手人不能为空'] : asked.handler,
    secondLevel: [Number(form.have_child) === 1 && lacks(form, 'category', '2'), '请选择二级分类'],
    party: [!(Number(form.payee_id) > 0), '请选择来往单位'],
    project: asked.project,
    department: asked.department,
    rule: [!form.rule.start_time || !form.rule.end_time, '请填写规则设置'],
    charge: () => charge!.check(),
    custom: custom.check,
    uploads: () => unfinishedUpload(attached.value),
  } satisfies Record<string, Check>
}

/** The order in which a task, and an instalment, is checked. What a task lacks besides, its preview tells. */
const orders = {
  bill: {
    task: 'amount category account handler project department rule custom uploads',
    instalment:
      'amount category equity account date wholeDate handler secondLevel project department charge custom uploads',
  },
  debt: {
    task: 'category party rule custom uploads',
    instalment: 'amount category party date project department custom uploads',
  },
}

export function checksOf(entry: Entry): Check[] {
  const all: Record<string, Check> = checks(entry)
  const order = orders[entry.side.bill ? 'bill' : 'debt'][entry.instalment ? 'instalment' : 'task']
  return order.split(' ').map((name) => all[name]!)
}
