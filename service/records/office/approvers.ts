import type { Book, StoredRecord, auditSetting } from '../../core'
import { project } from '../basics/projects'
import { department } from '../basics/staff'

// Approvers that are set apart for each department or project.

export type AuditSetting = StoredRecord<(typeof auditSetting)['shape']>
/** A department or project with its approvers. */
export type Place = AuditSetting['dept_audit_user_list'][number]

/** The list of a setting that counts: that of departments or of projects. */
export const apartIn = ({ audit_type }: Pick<AuditSetting, 'audit_type'>) =>
  audit_type === 2 ? 'project_audit_user_list' : 'dept_audit_user_list'

/** An entry for every department or project there is, under its name of today, with its approvers where they are set. */
export function placesIn(
  book: Book,
  list: ReturnType<typeof apartIn>,
  entries: Place[],
  is_enabled?: number,
): Place[] {
  const items =
    list === 'project_audit_user_list'
      ? book
          .all(project, { where: { is_enabled }, order: 'sort_id' })
          .map(({ id, project_name }) => ({ item_id: id, item_name: project_name }))
      : book
          .all(department, { order: 'id' })
          .map(({ id, department_name }) => ({ item_id: id, item_name: department_name }))
  const own = { user_list: [], is_one_approve: 1, is_audit_by_group: 0, audit_in_order: 0 }
  const set = new Map(entries.map((entry) => [entry.item_id, entry]))
  return items.map((item) => ({ ...own, ...set.get(item.item_id), ...item }))
}

/**
 * The same as somebody changes it, with what he wasn't told of: paused projects keep their approvers, and what has gone
 * leaves them to whatever takes its place.
 */
export function withUntold(told: Place[], before: Place[]): Place[] {
  const ids = new Set(told.map(({ item_id }) => Number(item_id)))
  return [...told, ...before.filter(({ item_id }) => !ids.has(item_id))]
}
