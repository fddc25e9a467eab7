import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import { type Right, allowedActions, balance, refuse, sessions, formatAmount } from '../../core'
import { category } from '../../records/basics/categories'
import { type Counterparty, counterparty } from '../../records/basics/counterparties'
import { qrCode } from '../../records/basics/qrCode'
import { memberLevel, memberOf } from '../../records/members/members'
import { packageCount } from '../../records/members/packages'

// Members: who they are, and what they hold.

/** Where a member signs in by itself. */
const portal = 'https://member.orvenla.example/login'

/** Whoever serves members finds them. */
const serving: Right[] = ['member_list.show', 'billing_cashier.show', 'member_sale_list.show']
const opening: Right[] = [...serving, 'member_list.view', 'member_list.edit']

/** What a member holds now: one figure for all who serve it. */
function holdings({ book, today }: Context, { id: item }: Counterparty) {
  const held = (ledger: string) => balance(book.unrestricted, ledger, { item }).amount
  return {
    balance: formatAmount(held('memberBalance')),
    integral: held('memberCredit'),
    package_count: packageCount(book, item, today),
  }
}

const inList = ({ id, revision, customer_name, level_name, mobile, sex, birthday }: Counterparty) => ({
  id,
  revision,
  customer_name,
  level_name,
  mobile,
  sex,
  birthday,
})

export const MemberService = {
  /** Who is hidden is found by a search alone, to be shown again. */
  GetMemberList: actionWithRight(serving, ({ keyword, ...page }, context) => {
    const where = { is_member: 1, status: keyword?.trim() ? undefined : { not: 2 } }
    const { rows, count } = context.book.list(counterparty, { where, keyword, page })
    return {
      MemberList: rows.map((member) => ({ ...inList(member), ...holdings(context, member) })),
      RecordCount: count,
    }
  }),

  GetMemberInfo: actionWithRight(opening, ({ memberId }, context) => {
    const { book, hasRight } = context
    const member = memberOf(book, memberId)
    const { email, address, remark, status, add_time, has_bind_wx } = member
    return {
      MemberInfo: {
        ...inList(member),
        email,
        address,
        remark,
        status,
        add_time,
        has_bind_wx,
        birthday_type: member.birthday_type,
        level_id: member.level_id,
        discount_rate: book.unrestricted.find(memberLevel, member.level_id)?.discount_rate ?? '',
        project_id: member.project_id,
        project_name: member.project_name,
        employee_id: member.employee_id,
        employee_name: member.employee_name,
        qrcodeimage: qrCode(`${portal}?member=${member.id}`),
        ...holdings(context, member),
        action_list: allowedActions(book, counterparty, member, hasRight, 'member_list'),
      },
    }
  }),

  SaveMember: actionWithRight(
    addOrEditRight('member_list', 'memberId'),
    ({ memberId, ...fields }, { book }) => {
      const old = Number(memberId) > 0 ? memberOf(book, memberId) : undefined
      const tag = { category_type: 'customertype', category_name: '客户' }
      const customer_type = old ? undefined : book.unrestricted.first(category, tag)?.id
      const { id } = book.save(
        counterparty,
        {
          customer_name: fields.customer_name,
          mobile: fields.mobile,
          email: fields.email,
          address: fields.address,
          remark: fields.remark,
          status: fields.status,
          customer_type,
        },
        old?.id,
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
    const { id } = memberOf(book, memberId)
    if (book.isInUse(counterparty, id)) refuse('该会员已有消费或账单记录,不能删除。如不再往来,可以将其隐藏。')
    book.remove(counterparty, id)
  }),

  WeiXinUnbind: actionWithRight('member_list.edit', ({ payee_id }, { book }) => {
    book.patchAsUser(counterparty, memberOf(book, payee_id).id, { has_bind_wx: 0 })
  }),

  ResetPassword: actionWithRight('member_list.edit', ({ resetPayeeId, password = '' }, { db, book }) => {
    const { id } = memberOf(book, resetPayeeId)
    if (password.length < 6) refuse('请输入新密码(密码不能小于6位)')
    sessions.setPassword(db, id, sessions.digest(password))
  }),
} satisfies Actions
