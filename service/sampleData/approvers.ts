import { auditModes, auditScopes, requiredApprovers } from '../../src/shared/approvals'
import { type Book, type StoredRecord, type User, auditSetting } from '../core'
import { department } from '../records/masterData/staff'

type Department = StoredRecord<(typeof department)['shape']>

/**
 * Makes a user the only approver of a department's records of some kinds. Replaces the former approval settings of these
 * kinds.
 * - `approvalCodes`: the `approvalCode` of each kind.
 */
export function setDepartmentApprover(
  book: Book,
  { id: user_id, real_name: user_name }: Pick<User, 'id' | 'real_name'>,
  { id: departmentId }: Department,
  approvalCodes: number[],
): void {
  for (const workflow_type of approvalCodes)
    book.save(auditSetting, {
      workflow_type,
      is_one_approve: requiredApprovers.one,
      audit_mode: auditModes.separate,
      audit_type: auditScopes.department,
      dept_audit_user_list: book.all(department, { order: 'id' }).map(({ id: item_id, department_name }) => ({
        item_id,
        item_name: department_name,
        user_list: item_id === departmentId ? [{ user_id, user_name, audit_user_group_id: 0 }] : [],
        is_one_approve: requiredApprovers.one,
        is_audit_by_group: 0,
        audit_in_order: 0,
      })),
    })
}
