import { counterpartyStatuses } from '../../../src/shared/counterparties'
import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import {
  type Right,
  allowedActions,
  balance,
  logOperation,
  phone,
  refuse,
  sessions,
  formatAmount,
} from '../../core'
import { category } from '../../records/masterData/categories'
import { type Counterparty, counterparty, emptyMemberFields } from '../../records/masterData/counterparties'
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

  /** A customer with the name and phone number of a new member gets the card, and keeps all debts and advances. */
  SaveMember: actionWithRight(
    addOrEditRight('member_list', 'memberId'),
    ({ memberId, ...fields }, { book }) => {
      const member = Number(memberId) > 0 ? requireMember(book, memberId) : undefined
      const { customer_name } = fields
      const mobile = phone.parse(fields.mobile, 'mobile')
      const existing = member ?? book.first(counterparty, { customer_name, mobile, is_member: 0 })
      // A member is a customer, so new ones get that tag.
      const customerTag = { category_type: 'customertype', category_name: '客户' }
      const customer_type = existing ? undefined : book.withHiddenRecords.first(category, customerTag)?.id
      // The form of a new member was empty at first, so what it doesn't contain stays in the customer's record.
      const keepIfEmpty = (text: string | undefined) => (member ? text : text || undefined)
      const { id } = book.save(
        counterparty,
        {
          customer_name,
          mobile: fields.mobile,
          email: keepIfEmpty(fields.email),
          address: keepIfEmpty(fields.address),
          remark: keepIfEmpty(fields.remark),
          status: fields.status,
          customer_type,
        },
        existing?.id,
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

  /** The member loses the card, but remains a customer. His record may be older than the card. */
  DeleteMember: actionWithRight('member_list.delete', ({ memberId }, context) => {
    const { book } = context
    const member = requireMember(book, memberId)
    if (Object.values(cardFields(context, member)).some(Number))
      refuse('该会员卡还有余额、积分或套餐,不能删除')
    book.patchAsUser(counterparty, member.id, emptyMemberFields)
    logOperation(book, '删除会员', member.customer_name)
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
