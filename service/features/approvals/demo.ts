import { auditModes, auditScopes, auditStatuses, requiredApprovers } from '../../../src/shared/approvals'
import { templateStatuses } from '../../../src/shared/office'
import { Book, type User, requestRevocation, approveOrReject, auditSetting, user } from '../../core'
import type { Seeder } from '../../sampleData'
import { income } from '../../records/money/bills'
import { userLabel } from '../../records/office/users'
import { approverGroup, workflowInstance, workflowModule } from '../../records/office/approvals'
import { templateLibrary } from './templateLibrary'

export const dependsOn = ['users', 'staff']

/**
 * Adds demo data: a group of approvers, form templates, forms in every state, and a bill with a request for revocation.
 * Requires the demo data of the features that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, bookOn, daysAgo, pastTime }) => {
  const { company, user: founder } = administrator
  const findUser = (real_name: string) => company.first(user, { real_name })!
  const [clerk, colleague] = [findUser('周禾'), findUser('沈砚')]
  const toApprover = (approver: User) => ({
    user_id: approver.id,
    user_name: userLabel(approver),
    audit_user_group_id: 0,
  })
  const members = [founder, clerk].map(toApprover)
  const { id: group } = company.save(approverGroup, { group_name: '财务组', audit_user_list: members })

  const earlyBook = bookOn(daysAgo(45))
  const saveSetting = (fields: object) =>
    earlyBook.save(auditSetting, {
      audit_mode: auditModes.wholeBook,
      audit_type: auditScopes.department,
      is_one_approve: requiredApprovers.one,
      ...fields,
    })
  const inGroup = members.map((member) => ({
    ...member,
    user_name: `[财务组]${member.user_name}`,
    audit_user_group_id: group,
  }))
  // Leave requests: first the colleague, then the administrator. Purchases: one member of the group. Seals: the
  // administrator.
  const approvalRules = [
    {
      is_one_approve: requiredApprovers.all,
      audit_in_order: 1,
      audit_user_list: [toApprover(colleague), toApprover(founder)],
    },
    { is_one_approve: requiredApprovers.all, is_audit_by_group: 1, audit_user_list: inGroup },
    { audit_user_list: [toApprover(founder)] },
  ]
  const templates = approvalRules.map((rules, index) => {
    const { module_name, icon, field_list } = templateLibrary[index]!
    const { id } = earlyBook.save(workflowModule, {
      module_name,
      icon,
      status: templateStatuses.inUse,
      sort_id: index + 1,
      field_list,
    })
    saveSetting({ workflow_type: workflowInstance.approvalCode, module_id: id, ...rules })
    return earlyBook.get(workflowModule, id)
  })

  /** Submits a form of a template as a user, some days ago. Returns its id. */
  const submitForm = (creator: typeof clerk, ago: number, index: number, values: string[]) => {
    const { id: module_id, module_name, field_list } = templates[index]!
    const book = new Book(company.db, earlyBook.id, {
      user: { id: creator.id, name: creator.real_name },
      now: pastTime(ago, '09:20:00'),
    })
    const filledFields = field_list.map(({ id, ...field }, fieldIndex) => ({
      ...field,
      field_id: id,
      field_name: `field_${id}`,
      module_id,
      field_value: values[fieldIndex] ?? '',
    }))
    return book.save(workflowInstance, {
      module_id,
      module_name,
      employee_name: creator.real_name,
      field_list: filledFields,
    }).id
  }
  const decide = (approver: typeof clerk, ago: number, id: number, auditType: string, remark: string) =>
    approveOrReject(
      new Book(company.db, earlyBook.id, {
        user: { id: approver.id, name: approver.real_name },
        now: pastTime(ago, '16:05:00'),
      }),
      workflowInstance,
      id,
      { auditType, remark },
    )

  const leave = submitForm(clerk, 12, 0, ['年假', `${daysAgo(8)}~${daysAgo(7)}`, '2', '回家探亲'])
  decide(colleague, 12, leave, '1', '工作已交接')
  decide(founder, 11, leave, '1', '同意')
  const shelf = submitForm(colleague, 9, 1, ['仓库货架', '重型货架 4 组', '2600', daysAgo(2)])
  decide(founder, 9, shelf, '2', '先比较两家报价')
  const sick = submitForm(clerk, 1, 0, ['病假', `${daysAgo()}~${daysAgo()}`, '1', '发烧就医'])
  decide(colleague, 1, sick, '1', '')
  submitForm(colleague, 0, 2, ['公章,合同章', '青禾与晨光的年度供货合同'])

  // An approved bill that turns out to be wrong.
  const pendingBill = bookOn(daysAgo(2)).all(income, {
    where: { audit_status: auditStatuses.pending },
    order: 'id',
    limit: 1,
  })[0]
  if (!pendingBill) return
  approveOrReject(bookOn(daysAgo(2)), income, pendingBill.id, { auditType: '1', remark: '已核对' })
  requestRevocation(
    new Book(company.db, earlyBook.id, {
      user: { id: clerk.id, name: clerk.real_name },
      now: `${daysAgo(1)} 10:12:00`,
    }),
    income,
    pendingBill.id,
    { remark: '客户要求改开发票,金额有变' },
  )
}
