import type { Ref } from 'vue'
import { type FormAttachments, joinAttachments, uploadError } from '@/shared/attachments'
import { type TimingRule, timingTypes } from '@/shared/timingRule'
import { billRelationTypes } from '@/shared/bills'
import type { AttributeForm } from '@/components/attributeForm/useAttributeForm'
import type { HandlingCharge } from '@/components/handlingCharge/useHandlingCharge'
import { offerShareholderPage } from '@/components/moneyForm/shareholderBills'
import { requiredFieldChecks, isReferenceMissing, type MoneyForm } from '@/components/moneyForm/moneyForm'
import { pickerFieldNames } from '@/components/rows/recordPickers'
import type { SaveCheck } from '@/components/save/useSave'
import type { ScheduleSide } from './scheduleSides'

// Checks and fields of the form for schedules and their occurrences.

/** The state of `<ScheduleForm>`. */
interface ScheduleFormState {
  side: ScheduleSide
  /** Whether the form edits a single occurrence, not a new schedule. */
  isOccurrence: boolean
  form: MoneyForm & {
    amount: number | string
    account_period: string
    detail: string
    tags: string
    rule: TimingRule
  }
  charge?: HandlingCharge
  custom: AttributeForm
  attachments: Ref<FormAttachments>
}

const commonFields = [
  'is_need_invoice',
  'detail',
  ...pickerFieldNames('category', 'payee', 'payee_project', 'project', 'department'),
]
/** Fields that only bills have. */
const billFields = [...pickerFieldNames('paytype', 'sponsor'), 'category_id2', 'category_name2']
const pickByName = (source: object, names: readonly string[]) =>
  Object.fromEntries(names.map((name) => [name, (source as Record<string, unknown>)[name]]))

/**
 * Converts a loaded record to fields of the form for recurring bills and debts.
 * - `info`: the occurrence to edit, or the payable that is to be repeated.
 */
export function toScheduleForm(info: Record<string, any>) {
  const fields = pickByName(info, [
    ...commonFields,
    ...billFields,
    'amount',
    'date',
    'account_period',
    'tags',
  ])
  // The form keeps its own value of a field that the record doesn't have.
  const presentFields = Object.entries(fields).filter(([, value]) => value !== undefined)
  return {
    ...Object.fromEntries(presentFields),
    detail: info.detail || info.remark || '', // debts have a remark instead
    have_payee_project: Number(info.payee_project_id) > 0 ? 1 : 0,
    isSplitPayment: info.is_merge_parent === 1,
    relation_type: Number(info.relation_type) || billRelationTypes.none,
  }
}

/** Returns the request fields that save one occurrence of a recurring bill or debt. The caller adds the attachments. */
export const occurrenceRequestFields = ({ side, form, charge, custom }: ScheduleFormState) => ({
  ...pickByName(form, commonFields),
  amount: form.amount,
  date: form.date,
  ...(side.bill ? pickByName(form, billFields) : { account_period: form.account_period }),
  ...(side.timing_type === timingTypes.income && { tags: form.tags }),
  ...charge?.requestFields(),
  ...custom.requestFields(),
})

/** Returns a new recurring bill or debt as data for the page that previews and saves it. */
export const schedulePreviewData = ({ side, form, charge, custom, attachments }: ScheduleFormState) => ({
  ...form.rule,
  ...pickByName(form, commonFields),
  money: form.amount,
  ...(side.bill ? pickByName(form, billFields) : Object.fromEntries(billFields.map((name) => [name, '']))),
  ...replaceMissingByZero(charge?.requestFields()),
  ...joinAttachments(attachments.value, { picturesOnly: true }),
  attributeFormData: custom.toKeyValueList(),
})
const replaceMissingByZero = (fields?: object) =>
  fields && Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, value ?? 0]))

/** All checks of the form, by name. */
function checksByName({ side, form, charge, custom, attachments }: ScheduleFormState) {
  const { label, bill } = side
  const amount = Number(form.amount) || 0
  const isAmountInvalid = bill ? amount <= 0 : amount === 0 // a debt may be negative
  const required = requiredFieldChecks(form)
  return {
    amount: [isAmountInvalid, '输入金额不能为0'],
    category: [isReferenceMissing(form, 'category'), bill ? `${label}分类不能为空` : `请选择${label}类型`],
    // Investments of shareholders and dividends are entered on the shareholders' page.
    equity: [
      form.category_name === bill?.shareholderCategory.category,
      () => offerShareholderPage(bill!.shareholderCategory),
    ],
    account: [isReferenceMissing(form, 'paytype'), '支付账户不能为空'],
    date: [!form.date, bill ? '提交账单时间不能为空' : '账单日期不能为空'],
    wholeDate: [!/^\d{4}-\d\d-\d\d/.test(form.date), '时间格式有误,请重新选择时间'],
    handler: label === '支出' ? [isReferenceMissing(form, 'sponsor'), '经手人不能为空'] : required.handler,
    secondLevel: [
      Number(form.have_child) === 1 && isReferenceMissing(form, 'category', { level: '2' }),
      '请选择二级分类',
    ],
    party: [!(Number(form.payee_id) > 0), '请选择来往单位'],
    project: required.project,
    department: required.department,
    rule: [!form.rule.start_time || !form.rule.end_time, '请填写规则设置'],
    charge: () => charge!.findError(),
    custom: custom.findError,
    uploads: () => uploadError(attachments.value),
  } satisfies Record<string, SaveCheck>
}

/** The order of the checks for a new schedule and for an occurrence. The service checks the rest of a schedule for its preview. */
const checkOrders = {
  bill: {
    schedule: 'amount category account handler project department rule custom uploads',
    occurrence:
      'amount category equity account date wholeDate handler secondLevel project department charge custom uploads',
  },
  debt: {
    schedule: 'category party rule custom uploads',
    occurrence: 'amount category party date project department custom uploads',
  },
}

/** Returns the save checks of the form for recurring bills and debts. Call it at each save and each preview. */
export function scheduleSaveChecks(state: ScheduleFormState): SaveCheck[] {
  const checks: Record<string, SaveCheck> = checksByName(state)
  const order = checkOrders[state.side.bill ? 'bill' : 'debt'][state.isOccurrence ? 'occurrence' : 'schedule']
  return order.split(' ').map((name) => checks[name]!)
}
