import type { App } from '../app'

/**
 * Creates a member with a discount of 10 % (9 折), a balance in yuan and points, and a shop in which the signed-in user
 * works.
 */
export async function addMember(app: App, { balance = 0, points = 0 } = {}) {
  const ask = (action: string, fields: Record<string, unknown> = {}) =>
    app.ask('MemberService', action, fields)
  const shop = { project_name: '翠湖店', is_shop: 1 }
  const { id: project_id } = await app.ask('ProjectService', 'SaveProject', shop)
  const { userId: id } = await app.session()
  await ask('SaveShopDefault', { id, project_id })
  const { id: level_id } = await ask('SaveMemberLevel', { level_name: '银卡', discount_rate: 9 })
  const payee_name = '温悦'
  const card = { customer_name: payee_name, mobile: '13700000009', status: 1, level_id, project_id }
  const { id: payee_id } = await ask('SaveMember', card)
  const entry = { payee_id, project_id, date: '2026-03-01' }
  if (balance) await ask('SaveAccount', { ...entry, flow_type: 3, amount: balance })
  if (points) await ask('SaveIntegral', { ...entry, flow_type: 5, integral: points })
  const holds = async () => {
    const { MemberInfo } = await ask('GetMemberInfo', { memberId: payee_id })
    return [Number(MemberInfo.balance), Number(MemberInfo.integral)]
  }
  return { ask, project_id, payee_id: payee_id as number, payee_name, holds }
}
