import {
  type Book,
  type Stored,
  attachments,
  code,
  date,
  idOf,
  kind,
  meant,
  ours,
  phone,
  place,
  refuse,
  text,
} from '../../books'

/**
 * What only members have, and no form but theirs says: a card, under a grade and at home in a shop. They sign in by their phone
 * number.
 */
const card = {
  is_member: ours(code),
  level_id: ours(idOf('memberLevel')),
  level_name: ours(text),
  project_id: ours(idOf('project')),
  project_name: ours(text),
  /** The member of staff who has brought the member. */
  employee_id: ours(idOf('employee', { weak: true })),
  employee_name: ours(text),
  /** 男 or 女. */
  sex: ours(text),
  birthday: ours(date),
  /** By which calendar: 1 the sun's, 2 the moon's. */
  birthday_type: ours(code),
}
const withoutCard = Object.fromEntries(Object.entries(card).map(([name, { empty }]) => [name, empty]))

/** A customer or supplier. */
export const counterparty = kind(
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
    sort_id: place,
    /** 1 in use, 2 stopped: no longer offered. */
    status: code,
    // When its bills fall due. Rule 1: so many days later; rule 2: on a day of the month, after the least period.
    receivable_account_period_rule: code,
    receivable_account_period_rule1: code,
    receivable_account_period_rule2: code,
    receivable_account_period_min: code,
    receivable_postpone_non_working_days: code,
    payable_account_period_rule: code,
    payable_account_period_rule1: code,
    payable_account_period_rule2: code,
    payable_account_period_min: code,
    payable_postpone_non_working_days: code,
    invoice_title: text,
    tax_number: text,
    address: text,
    bank: text,
    bank_account: text,
    // The portal in which the counterparty signs in by itself. Its login has actions of its own.
    allow_view_order_days: code,
    is_allow_login: code,
    assist_add_sales: code,
    assist_add_purchase: code,
    assist_add_contract_sales: code,
    assist_add_contract_purchase: code,
    is_show_receivable: code,
    is_show_payable: code,
    login_name: ours(text),
    has_bind_wx: ours(code),
    ...card,
    attach_list: attachments,
  },
  {
    title: '来往单位',
    data: 'counterparty',
    required: { customer_name: '请填写来往单位名称' },
    type: 'customer_type',
    module: 'customer_list',
    called: 'customer_name',
    // In another book a member is a customer like any other: its grade, its shop and what it holds stay here.
    copied: () => ({ is_allow_login: 0, has_bind_wx: 0, ...withoutCard }),
    search: ['customer_name', 'contact_man', 'mobile'],
    // Whoever sees only what has a project still sees every customer.
    project_id: false,
    derive({ id, is_member, mobile }, book) {
      if (is_member && !mobile) refuse('会员电话不能为空')
      if (is_member && !hasIt(book, mobile, id) && isTaken(book, mobile, id))
        refuse('该手机号已是其他会员的登录账号,请换一个')
      return {}
    },
  },
)
export type Counterparty = Stored<(typeof counterparty)['shape']>

/** Whether that is the phone number of a member already. Two may have had one for long, each typed in its own way. */
const hasIt = (book: Book, mobile: string, id: number): boolean =>
  book
    .values(counterparty, { where: { is_member: 1, id } }, 'mobile')
    .some((before) => meant(before.mobile) === meant(mobile))

/** Whether another member signs in by a phone number. The keyword finds it without opening every record. */
const isTaken = (book: Book, mobile: string, id: number): boolean =>
  book
    .values(counterparty, { where: { is_member: 1, id: { not: id } }, keyword: meant(mobile) }, 'mobile')
    .some((other) => meant(other.mobile) === meant(mobile))

/** A branch, shop or department of a counterparty, which bills name beside it. */
export const subUnit = kind(
  'subUnit',
  { payee_id: idOf('counterparty'), project_name: text, status: code, sort_id: place, remark: text },
  {
    title: '子单位',
    data: 'counterparty',
    module: 'customer_list',
    required: { project_name: '请填写子单位名称', payee_id: '请选择来往单位' },
    called: 'project_name',
    alike: ['payee_id'],
    search: ['project_name'],
  },
)
