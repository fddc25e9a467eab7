import { counterpartyStatuses } from '../../../src/shared/counterparties'
import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  type Right,
  allowedActions,
  balance,
  isReservedForCreator,
  normalizePhoneOrName,
  refuse,
  sessions,
  formatAmount,
} from '../../core'
import { category } from '../../records/masterData/categories'
import { type Counterparty, counterparty } from '../../records/masterData/counterparties'
import { toQrCodeUrl } from '../../records/masterData/qrCode'
import { memberLevel, requireMember } from '../../records/members/members'
import { countUsablePackages } from '../../records/members/packages'

// Service actions for members.

/** Sign-in page for members. Their QR code leads there. */
const memberPortalUrl = 'https://member.orvenla.example/login'

/** Rights of which one is enough to see the list of members. */
const listRights: Right[] = ['member_list.show', 'billing_cashier.show', 'member_sale_list.show']
/** Rights of which one is enough to see a member. */
const viewRights: Right[] = [...listRights, 'member_list.view', 'member_list.edit']

/**
 * Returns a member's balance, points and number of packages. They are the same for all users, whatever records they can see.
 */
function cardFields({ book, today }: Context, { id: item }: Counterparty) {
  const total = (ledger: string) => balance(book.withHiddenRecords, ledger, { item }).amount
  return {
    balance: formatAmount(total('memberBalance')),
    integral: total('memberCredit'),
    package_count: countUsablePackages(book, item, today),
  }
}

const toMemberRow = ({ id, revision, customer_name, level_name, mobile, sex, birthday }: Counterparty) => ({
  id,
  revision,
  customer_name,
  level_name,
  mobile,
  sex,
  birthday,
})

/**
 * Returns the customer with the name and the phone number of a new member, who then gets the card. These customers are left
 * out:
 * - members and disabled customers
 * - those that the user can't see or may not change
 * - those without any bill or order, since they could be deleted together with the card
 */
function findCustomerWithoutCard(
  book: Book,
  { customer_name, mobile }: RequestFields,
): Counterparty | undefined {
  const [name, phone] = [customer_name, mobile].map(normalizePhoneOrName)
  if (!phone) return
  const where = { is_member: 0, status: { not: counterpartyStatuses.disabled } }
  return book
    .all(counterparty, { where, keyword: phone })
    .find(
      (customer) =>
        normalizePhoneOrName(customer.customer_name) === name &&
        normalizePhoneOrName(customer.mobile) === phone &&
        !isReservedForCreator(book, counterparty, customer) &&
        book.isInUse(counterparty, customer.id),
    )
}

export const MemberService = {
  /** Hidden members are listed only if there is a keyword. */
  GetMemberList: actionWithRight(listRights, ({ keyword, ...page }, context) => {
    const where = {
      is_member: 1,
      status: keyword?.trim() ? undefined : { not: counterpartyStatuses.disabled },
    }
    const { rows, count } = context.book.list(counterparty, { where, keyword, page })
    return {
      MemberList: rows.map((member) => ({ ...toMemberRow(member), ...cardFields(context, member) })),
      RecordCount: count,
    }
  }),

  GetMemberInfo: actionWithRight(viewRights, ({ memberId }, context) => {
    const { book, hasRight } = context
    const member = requireMember(book, memberId)
    const { email, address, remark, status, add_time, has_bind_wx } = member
    return {
      MemberInfo: {
        ...toMemberRow(member),
        email,
        address,
        remark,
        status,
        add_time,
        has_bind_wx,
        birthday_type: member.birthday_type,
        level_id: member.level_id,
        discount_rate: book.withHiddenRecords.find(memberLevel, member.level_id)?.discount_rate ?? '',
        project_id: member.project_id,
        project_name: member.project_name,
        employee_id: member.employee_id,
        employee_name: member.employee_name,
        qrcodeimage: toQrCodeUrl(`${memberPortalUrl}?member=${member.id}`),
        ...cardFields(context, member),
        action_list: allowedActions(book, counterparty, member, hasRight, 'member_list'),
      },
    }
  }),

  /** A customer who gets a member card keeps the same record, with all debts and advances. */
  SaveMember: actionWithRight(
    addOrEditRight('member_list', 'memberId'),
    ({ memberId, ...fields }, { book }) => {
      const member = Number(memberId) > 0 ? requireMember(book, memberId) : undefined
      const customer = member ? undefined : findCustomerWithoutCard(book, fields)
      // A member is a customer, so new members get that tag.
      const customerTag = { category_type: 'customertype', category_name: '客户' }
      const hasTag = member || customer?.customer_type
      const customer_type = hasTag ? undefined : book.withHiddenRecords.first(category, customerTag)?.id
      // The form was empty at first, so what it doesn't contain stays in the customer's record.
      const keepIfEmpty = (text: string | undefined) => (customer && !text ? undefined : text)
      const { id } = book.save(
        counterparty,
        {
          customer_name: fields.customer_name,
          mobile: fields.mobile,
          email: keepIfEmpty(fields.email),
          address: keepIfEmpty(fields.address),
          remark: keepIfEmpty(fields.remark),
          status: fields.status,
          customer_type,
        },
        (member ?? customer)?.id,
        {
          serverOnly: {
            sex: fields.sex,
            birthday: fields.birthday,
            birthday_type: fields.birthday_type,
            level_id: fields.level_id,
            project_id: fields.project_id,
            employee_id: fields.employee_id,
            is_member: 1,
          },
        },
      )
      return { id }
    },
  ),

  DeleteMember: actionWithRight('member_list.delete', ({ memberId }, { book }) => {
    const { id } = requireMember(book, memberId)
    if (book.isInUse(counterparty, id)) refuse('该会员已有消费或账单记录,不能删除。如不再往来,可以将其隐藏。')
    book.remove(counterparty, id)
  }),

  WeiXinUnbind: actionWithRight('member_list.edit', ({ payee_id }, { book }) => {
    book.patchAsUser(counterparty, requireMember(book, payee_id).id, { has_bind_wx: 0 })
  }),

  ResetPassword: actionWithRight('member_list.edit', ({ resetPayeeId, password = '' }, { db, book }) => {
    const { id } = requireMember(book, resetPayeeId)
    if (password.length < 6) refuse('请输入新密码(密码不能小于6位)')
    sessions.setPassword(db, id, sessions.digest(password))
  }),
} satisfies Actions
