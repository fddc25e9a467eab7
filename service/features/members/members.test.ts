import { expect, test } from 'vitest'
import { rightsFor } from '../../core'
import { account } from '../../records/masterData/accounts'
import { counterparty } from '../../records/masterData/counterparties'
import { createBook } from '../../records/goods/newBook'
import { memberLevel } from '../../records/members/members'
import { type Reply, openCompany } from '../../testing'

export function openMembers() {
  const opened = openCompany()
  const member = (action: string, fields: object = {}): Reply => opened.ask(`MemberService.${action}`, fields)
  const shop = (project_name: string): number =>
    opened.ask('ProjectService.SaveProject', { project_name, is_shop: 1, sort_id: 1 }).id
  const level = (discount_rate: number | string = 9): number =>
    member('SaveMemberLevel', { level_name: `${discount_rate}折`, discount_rate }).id
  const home = { project_id: shop('翠湖店'), level_id: level() }
  const add = (customer_name: string, mobile: string, more: object = {}): number =>
    member('SaveMember', { customer_name, mobile, status: 1, ...home, ...more }).id
  return { ...opened, member, shop, level, add, home }
}

test('a member is a customer with a member card, and is found by the phone number', () => {
  const { ask, book, member, add } = openMembers()
  const id = add('温悦', '13700000001', { sex: '女' })
  const info = () => member('GetMemberInfo', { memberId: id }).MemberInfo
  expect(info()).toMatchObject({ level_name: '9折', discount_rate: 9, project_name: '翠湖店', sex: '女' })

  expect(() => add('别人', '137 0000 0001')).toThrow('已是其他会员')
  expect(() => add('别人', '')).toThrow('会员电话不能为空')
  const other = add('罗青', '13700000002')
  // The customer form changes the same record, but not its member fields.
  const customer = { customerId: other, customer_name: '罗青', sex: '男', is_member: 0 }
  expect(() => ask('CustomerService.SaveCustomer', { ...customer, mobile: '13700000001' })).toThrow(
    '已是其他会员',
  )
  ask('CustomerService.SaveCustomer', { ...customer, mobile: '+86 137-0000-0003' })
  expect(member('GetMemberInfo', { memberId: other }).MemberInfo).toMatchObject({
    mobile: '13700000003',
    sex: '',
  })
  // Members from older data may share a phone number. They can be changed and keep it.
  const older = `update records set fields = json_set(fields, '$.mobile', '137-0000-0001') where id = ?`
  book.db.prepare(older).run(other)
  ask('CustomerService.SaveCustomer', { customerId: other, customer_name: '罗青青' })
  expect(member('GetMemberInfo', { memberId: other }).MemberInfo.customer_name).toBe('罗青青')
  const [{ id: plain }] = ask('CustomerService.GetCustomerList').CustomerList.filter(
    (each: Reply) => each.customer_name === '海棠花艺',
  )
  expect(() => member('GetMemberInfo', { memberId: plain })).toThrow('该会员不存在')
})

test('a customer gets a member card and loses it again, but keeps his record and his advance', () => {
  const { ask, book, member, add } = openMembers()
  const customer = { customer_name: '李强', mobile: '135-1111-0003', remark: '老客户', address: '翠湖路1号' }
  const payee_id = ask('CustomerService.SaveCustomer', { ...customer, status: 1 }).id
  const paytype_id = book.first(account)!.id
  const advance = { add_type: 'pre_receive', payee_id, paytype_id, amount: 500, date: '2026-03-10' }
  ask('FinanceService.SavePreReceivable', advance)

  const form = { remark: '', address: '翠湖路2号' }
  const relative = { ...customer, customer_name: '王芳', tax_number: '91' } // with the same phone, and without any bill
  const { id: memberId } = ask('CustomerService.SaveCustomer', { ...relative, status: 1 })
  expect(add('王芳', '13511110003')).toBe(memberId)
  member('DeleteMember', { memberId })
  expect(book.get(counterparty, memberId)).toMatchObject({ is_member: 0, tax_number: '91' })
  expect(add('李强', '135 1111 0003', form)).toBe(payee_id)
  const { MemberInfo } = member('GetMemberInfo', { memberId: payee_id })
  expect(MemberInfo).toMatchObject({ level_name: '9折', remark: '老客户', address: '翠湖路2号' })
  // The settlement page of the customer's orders offers this balance.
  const readAdvance = () => ask('FinanceService.GetPreReceivePayBalance', { payee_id, op_type: 1 }).Balance
  expect(readAdvance()).toBe('500.00')

  const changePoints = (flow_type: number) =>
    member('SaveIntegral', { payee_id, flow_type, integral: 20, date: '2026-03-11' })
  changePoints(5)
  expect(() => member('DeleteMember', { memberId: payee_id })).toThrow('还有余额、积分或套餐')
  changePoints(6)
  member('DeleteMember', { memberId: payee_id })
  expect(member('GetMemberList').MemberList).toEqual([])
  expect([book.get(counterparty, payee_id).level_id, readAdvance()]).toEqual([0, '500.00'])
  expect(add('李强', '13511110003')).toBe(payee_id)
})

test('hidden members are listed only if a keyword matches them', () => {
  const { ask, member, add } = openMembers()
  add('温悦', '13700000001')
  const id = add('罗青', '13700000002', { status: 2 })
  const names = (keyword = '') =>
    member('GetMemberList', { keyword }).MemberList.map((each: Reply) => each.customer_name)
  expect(names()).toEqual(['温悦'])
  expect(names('0002')).toEqual(['罗青'])
  const stopped = ask('CustomerService.GetCustomerList', { status: 2 }).CustomerList
  expect(stopped.map((each: Reply) => each.id)).toContain(id)
})

test('a member is a normal customer in other books', () => {
  const { ask, company, add } = openMembers()
  add('温悦', '13700000001')
  const other = createBook(company, '分店')
  ask('UserService.CopyBookData', { target_books: other.id, copy_modules: 3 })
  expect(other.first(counterparty, { customer_name: '温悦' })).toMatchObject({ is_member: 0, level_id: 0 })
  expect(other.first(memberLevel)).toBeUndefined()
})

test('a member level gives its discount; without a rate it gives none', () => {
  const { member, level, add } = openMembers()
  for (const rate of [10, 0, 8.5, '']) expect(level(rate)).toBeGreaterThan(0)
  expect(() => level(10.5)).toThrow('不能大于10')
  expect(() => level(-1)).toThrow('不能小于0')
  expect(() => level('1.2.3')).toThrow()
  const open = level('')
  const id = add('温悦', '13700000001', { level_id: open })
  expect(member('GetMemberInfo', { memberId: id }).MemberInfo.discount_rate).toBe('')
  expect(() => member('DeleteMemberLevel', { level_id: open })).toThrow('已被使用')
})

test('users see the shops in which they work, and one of them is their default', () => {
  const { ask, addUser, member, shop, home } = openMembers()
  const other = shop('滇池店')
  const clerk = addUser(rightsFor(['shop_list', 'member_list']))
  const seen = () =>
    clerk.ask('ProjectService.GetProjectList', { is_shop: 1 }).ProjectList.map((each: Reply) => each.id)
  const offered = () =>
    clerk.ask('MemberService.SelectProject').ProjectList.map((each: Reply) => [each.id, each.is_default])
  expect([seen(), offered()]).toEqual([[], []])

  // The user who adds a shop works in it.
  const own = clerk.ask('ProjectService.SaveProject', { project_name: '小店', is_shop: 1 }).id
  expect(seen()).toEqual([own])
  expect(() => clerk.ask('ProjectService.SaveProject', { project_name: '花房' })).toThrow('暂无该权限')

  member('SaveShopDefault', { id: clerk.id, project_id: other })
  expect(new Map(offered())).toEqual(new Map([[own, 0], [other, 1]])) // prettier-ignore
  const info = () => member('GetUserInfo', { id: clerk.id }).UserInfo
  const held = (...ids: number[]) =>
    info().project_list.map((each: Reply) => ({ ...each, is_checked: ids.includes(each.id) ? 1 : 0 }))
  expect(info()).toMatchObject({ project_id_default: other, project_list: held(own, other) })

  member('SaveShopAuthority', { id: clerk.id, is_shop_manager: 0, project_list: held(home.project_id) })
  expect([offered(), info().project_id_default]).toEqual([[[home.project_id, 1]], 0]) // the only one
  member('SaveShopAuthority', { id: clerk.id, is_shop_manager: 1, project_list: held() })
  expect(seen()).toHaveLength(3)
  const row = member('GetUserList').UserList.find((each: Reply) => each.id === clerk.id)
  expect(row).toMatchObject({ project_count: 3, is_shop_manager: 1, role_type: 1 })
  member('SaveShopDefault', { id: clerk.id, project_id: other })
  member('SaveShopAuthority', { id: clerk.id, project_list: held() })
  expect(info()).toMatchObject({ is_shop_manager: 1, project_id_default: other })
  expect(ask('ProjectService.GetProjectList', { is_shop: 1 }).RecordCount).toBe(3)
})
