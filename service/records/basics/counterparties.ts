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

/**
 * What only members have, and no form but theirs says: a card, under a grade and at home in a shop. They sign in by their phone
 * number.
 */
const card = {
  is_member: serverOnly(int),
  level_id: serverOnly(idOf('memberLevel')),
  level_name: serverOnly(text),
  project_id: serverOnly(idOf('project')),
  project_name: serverOnly(text),
  /** The member of staff who has brought the member. */
  employee_id: serverOnly(idOf('employee', { isWeak: true })),
  employee_name: serverOnly(text),
  /** 男 or 女. */
  sex: serverOnly(text),
  birthday: serverOnly(date),
  /** By which calendar: 1 the sun's, 2 the moon's. */
  birthday_type: serverOnly(int),
}
const withoutCard = Object.fromEntries(
  Object.entries(card).map(([name, { default: empty }]) => [name, empty]),
)

/** A customer or supplier. */
export const counterparty = defineKind(
  'counterparty',
  {
    customer_name: text,
    /** Its identity tag, such as 客户 or 供应商, and its group: categories. */
    customer_type: idOf('category.customertype'),
    customer_type_name: text,
    category_id: idOf('category.customergroup'),
    category_name: text,
    contact_man: text,
    mobile: phone,
    email: text,
    remark: text,
    sort_id: sortOrder,
    /** 1 in use, 2 stopped: no longer offered. */
    status: int,
    // When its bills fall due. Rule 1: so many days later; rule 2: on a day of the month, after the least period.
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
    // The portal in which the counterparty signs in by itself. Its login has actions of its own.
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
    ...card,
    attach_list: attachments,
  },
  {
    title: '来往单位',
    dataset: 'counterparty',
    required: { customer_name: '请填写来往单位名称' },
    type: 'customer_type',
    module: 'customer_list',
    nameField: 'customer_name',
    // In another book a member is a customer like any other: its grade, its shop and what it holds stay here.
    copyOverrides: () => ({ is_allow_login: 0, has_bind_wx: 0, ...withoutCard }),
    searchFields: ['customer_name', 'contact_man', 'mobile'],
    // Whoever sees only what has a project still sees every customer.
    project_id: false,
    deriveFields({ id, is_member, mobile }, book) {
      if (is_member && !mobile) refuse('会员电话不能为空')
      if (is_member && !hasIt(book, mobile, id) && isTaken(book, mobile, id))
        refuse('该手机号已是其他会员的登录账号,请换一个')
      return {}
    },
  },
)
export type Counterparty = StoredRecord<(typeof counterparty)['shape']>

/** Whether that is the phone number of a member already. Two may have had one for long, each typed in its own way. */
const hasIt = (book: Book, mobile: string, id: number): boolean =>
  book
    .selectFields(counterparty, { where: { is_member: 1, id } }, 'mobile')
    .some((before) => normalizePhoneOrName(before.mobile) === normalizePhoneOrName(mobile))

/** Whether another member signs in by a phone number. The keyword finds it without opening every record. */
const isTaken = (book: Book, mobile: string, id: number): boolean =>
  book
    .selectFields(
      counterparty,
      { where: { is_member: 1, id: { not: id } }, keyword: normalizePhoneOrName(mobile) },
      'mobile',
    )
    .some((other) => normalizePhoneOrName(other.mobile) === normalizePhoneOrName(mobile))

/** A branch, shop or department of a counterparty, which bills name beside it. */
export const subUnit = defineKind(
  'subUnit',
  { payee_id: idOf('counterparty'), project_name: text, status: int, sort_id: sortOrder, remark: text },
  {
    title: '子单位',
    dataset: 'counterparty',
    module: 'customer_list',
    required: { project_name: '请填写子单位名称', payee_id: '请选择来往单位' },
    nameField: 'project_name',
    matchFields: ['payee_id'],
    searchFields: ['project_name'],
  },
)
