import { Book, type User, requestRevocation, approveOrReject, auditSetting, user } from '../../core'
import type { Seeder } from '../../sampleData'
import { income } from '../../records/money/bills'
import { labelOf } from '../../records/office/people'
import { approverGroup, workflowInstance, workflowModule } from '../../records/office/approvals'
import { library } from './library'

export const dependsOn = ['users', 'staff']

/** Groups and templates with their approvers, forms in every state, and a bill that its maker wants back. */
export const seedDemo: Seeder = ({ administrator, bookOn, daysAgo, pastTime }) => {
  const { company, user: founder } = administrator
  const person = (real_name: string) => company.first(user, { real_name })!
  const [clerk, colleague] = [person('周禾'), person('沈砚')]
  const approver = (account: User) => ({
    user_id: account.id,
    user_name: labelOf(account),
    audit_user_group_id: 0,
  })
  const members = [founder, clerk].map(approver)
  const { id: group } = company.save(approverGroup, { group_name: '财务组', audit_user_list: members })

  const early = bookOn(daysAgo(45))
  const setting = (fields: object) =>
    early.save(auditSetting, { audit_mode: 1, audit_type: 1, is_one_approve: 1, ...fields })
  const inGroup = members.map((member) => ({
    ...member,
    user_name: `[财务组]${member.user_name}`,
    audit_user_group_id: group,
  }))
  // Leave: the colleague first, then the administrator. Purchases: anybody of the group. The seal: the administrator.
  const approval = [
    { is_one_approve: 2, audit_in_order: 1, audit_user_list: [approver(colleague), approver(founder)] },
    { is_one_approve: 2, is_audit_by_group: 1, audit_user_list: inGroup },
    { audit_user_list: [approver(founder)] },
  ]
  const modules = approval.map((rules, index) => {
    const { module_name, icon, field_list } = library[index]!
    const { id } = early.save(workflowModule, {
      module_name,
      icon,
      status: 1,
      sort_id: index + 1,
      field_list,
    })
    setting({ workflow_type: workflowInstance.approvalCode, module_id: id, ...rules })
    return early.get(workflowModule, id)
  })

  /** A form filed by somebody on a day. */
  const file = (who: typeof clerk, ago: number, index: number, answers: string[]) => {
    const { id: module_id, module_name, field_list } = modules[index]!
    const book = new Book(company.db, early.id, {
      user: { id: who.id, name: who.real_name },
      now: pastTime(ago, '09:20:00'),
    })
    const filled = field_list.map(({ id, ...field }, place) => ({
      ...field,
      field_id: id,
      field_name: `field_${id}`,
      module_id,
      field_value: answers[place] ?? '',
    }))
    return book.save(workflowInstance, {
      module_id,
      module_name,
      employee_name: who.real_name,
      field_list: filled,
    }).id
  }
  const decide = (who: typeof clerk, ago: number, id: number, auditType: string, remark: string) =>
    approveOrReject(
      new Book(company.db, early.id, {
        user: { id: who.id, name: who.real_name },
        now: pastTime(ago, '16:05:00'),
      }),
      workflowInstance,
      id,
      { auditType, remark },
    )

  const leave = file(clerk, 12, 0, ['年假', `${daysAgo(8)}~${daysAgo(7)}`, '2', '回家探亲'])
  decide(colleague, 12, leave, '1', '工作已交接')
  decide(founder, 11, leave, '1', '同意')
  const shelf = file(colleague, 9, 1, ['仓库货架', '重型货架 4 组', '2600', daysAgo(2)])
  decide(founder, 9, shelf, '2', '先比较两家报价')
  const sick = file(clerk, 1, 0, ['病假', `${daysAgo()}~${daysAgo()}`, '1', '发烧就医'])
  decide(colleague, 1, sick, '1', '')
  file(colleague, 0, 2, ['公章,合同章', '青禾与晨光的年度供货合同'])

  // A bill that was passed and turns out to be wrong.
  const waiting = bookOn(daysAgo(2)).all(income, { where: { audit_status: 1 }, order: 'id', limit: 1 })[0]
  if (!waiting) return
  approveOrReject(bookOn(daysAgo(2)), income, waiting.id, { auditType: '1', remark: '已核对' })
  requestRevocation(
    new Book(company.db, early.id, {
      user: { id: clerk.id, name: clerk.real_name },
      now: `${daysAgo(1)} 10:12:00`,
    }),
    income,
    waiting.id,
    { remark: '客户要求改开发票,金额有变' },
  )
}
