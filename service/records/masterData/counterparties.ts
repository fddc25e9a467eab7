import { counterpartyStatuses } from '../../../src/shared/counterparties'
import {
  type Book,
  type StoredRecord,
  attachments,
  int,
  date,
  idOf,
  defineKind,
  normalizePhoneOrName,
  serverOnly,
  phone,
  sortOrder,
  refuse,
  text,
} from '../../core'
import { isAvailable } from '../../core/references'

/** Fields of members, which only the forms for members can change. Members sign in by their phone number. */
const memberFields = {
  is_member: serverOnly(int),
  level_id: serverOnly(idOf('memberLevel')),
  level_name: serverOnly(text),
  project_id: serverOnly(idOf('project')),
  project_name: serverOnly(text),
  /** Employee who has recruited the member. */
  employee_id: serverOnly(idOf('employee', { isWeak: true })),
  employee_name: serverOnly(text),
  /** 男 or 女. */
  sex: serverOnly(text),
  birthday: serverOnly(date),
  /** Calendar of the birthday: a code from `birthdayCalendars`. */
  birthday_type: serverOnly(int),
}
/** The member fields of customers without a card. */
export const emptyMemberFields = Object.fromEntries(
  Object.entries(memberFields).map(([name, { default: empty }]) => [name, empty]),
)

/** A customer or supplier. */
export const counterparty = defineKind(
  'counterparty',
  {
    customer_name: text,
    /** Identity tag, such as 客户 or 供应商, and group. Both are categories. */
    customer_type: idOf('category.customertype'),
    customer_type_name: text,
    category_id: idOf('category.customergroup'),
    category_name: text,
    contact_man: text,
    mobile: phone,
    email: text,
    remark: text,
    sort_id: sortOrder,
    /** A code from `counterpartyStatuses`. Pickers no longer offer disabled ones. */
    status: int,
    // Credit period, see `CreditPeriod` in `dueDate.ts`.
    receivable_account_period_rule: int,
    receivable_account_period_rule1: int,
    receivable_account_period_rule2: int,
    receivable_account_period_min: int,
    receivable_postpone_non_working_days: int,
    payable_account_period_rule: int,
    payable_account_period_rule1: int,
    payable_account_period_rule2: int,
    payable_account_period_min: int,
    payable_postpone_non_working_days: int,
    invoice_title: text,
    tax_number: text,
    address: text,
    bank: text,
    bank_account: text,
    // Settings of the portal in which counterparties sign in.
    allow_view_order_days: int,
    is_allow_login: int,
    assist_add_sales: int,
    assist_add_purchase: int,
    assist_add_contract_sales: int,
    assist_add_contract_purchase: int,
    is_show_receivable: int,
    is_show_payable: int,
    login_name: serverOnly(text),
    has_bind_wx: serverOnly(int),
    ...memberFields,
    attach_list: attachments,
  },
  {
    title: '来往单位',
    dataset: 'counterparty',
    required: { customer_name: '请填写来往单位名称' },
    type: 'customer_type',
    module: 'customer_list',
    nameField: 'customer_name',
    isActive: ({ status }) => status !== counterpartyStatuses.disabled,
    // In another book, a member is a normal customer: membership isn't copied.
    copyOverrides: () => ({ is_allow_login: 0, has_bind_wx: 0, ...emptyMemberFields }),
    searchFields: ['customer_name', 'contact_man', 'mobile'],
    // Users who are restricted to projects can still see all customers.
    project_id: false,
    deriveFields({ id, is_member, mobile }, book) {
      if (is_member && !mobile) refuse('会员电话不能为空')
      if (is_member && !isPhoneUnchanged(book, mobile, id) && isPhoneTaken(book, mobile, id))
        refuse('该手机号已是其他会员的登录账号,请换一个')
      return {}
    },
  },
)
export type Counterparty = StoredRecord<(typeof counterparty)['shape']>

/** Whether the member already has this phone number. Two older members may share one, in different spellings. */
const isPhoneUnchanged = (book: Book, mobile: string, id: number): boolean =>
  book
    .selectFields(counterparty, { where: { is_member: 1, id } }, 'mobile')
    .some((before) => normalizePhoneOrName(before.mobile) === normalizePhoneOrName(mobile))

/**
 * Whether another member has this phone number. The keyword lets the database find candidates without reading all members.
 */
const isPhoneTaken = (book: Book, mobile: string, id: number): boolean =>
  book
    .selectFields(
      counterparty,
      { where: { is_member: 1, id: { not: id } }, keyword: normalizePhoneOrName(mobile) },
      'mobile',
    )
    .some((other) => normalizePhoneOrName(other.mobile) === normalizePhoneOrName(mobile))

/** A branch, shop or department of a counterparty, which bills can reference in addition. */
export const subUnit = defineKind(
  'subUnit',
  { payee_id: idOf('counterparty'), project_name: text, status: int, sort_id: sortOrder, remark: text },
  {
    title: '子单位',
    dataset: 'counterparty',
    module: 'customer_list',
    required: { project_name: '请填写子单位名称', payee_id: '请选择来往单位' },
    nameField: 'project_name',
    isActive: ({ payee_id }, book) => isAvailable(book, payee_id),
    matchFields: ['payee_id'],
    searchFields: ['project_name'],
  },
)
