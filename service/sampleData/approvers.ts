import { type Book, type StoredRecord, type User, auditSetting } from '../core'
import type { department } from '../records/masterData/staff'

type Department = StoredRecord<(typeof department)['shape']>

/**
 * Makes a user the only approver of a department's records. Adds one approval setting for each kind of record in
 * `approvalCodes`. Has no effect for a kind that already has an approval setting in this book.
 * - `approvalCodes`: the `approvalCode` of each kind.
 */
export function setDepartmentApprover(
  book: Book,
  { id: user_id, real_name: user_name }: Pick<User, 'id' | 'real_name'>,
  { id: item_id, department_name: item_name }: Department,
  approvalCodes: number[],
): void {
  for (const workflow_type of approvalCodes)
    book.save(auditSetting, {
      workflow_type,
      is_one_approve: 1,
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list: [
        {
          item_id,
          item_name,
          user_list: [{ user_id, user_name, audit_user_group_id: 0 }],
          is_one_approve: 1,
          is_audit_by_group: 0,
          audit_in_order: 0,
        },
      ],
    })
}
