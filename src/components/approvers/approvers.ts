import { useResultFields, onShow, openPage } from '@/shell/pages'
import { storage } from '@/shell/storage'

type Code = number | string

export interface Approver {
  user_id: Code
  user_name: string
  audit_user_group_id?: Code
}
/** An account that can approve. */
export interface Account {
  id: Code
  user_name: string
  real_name?: string
}

/** How something is approved, as far as the mode goes. */
export interface Mode {
  /** 1: one approver is enough; 2: all have to approve. */
  is_one_approve?: Code
  audit_in_order?: Code
  is_audit_by_group?: Code
}

/** The approvers of one department or project. */
export interface Apart extends Mode {
  item_id: Code
  item_name: string
  user_list: Approver[]
}

/** Login name, with the person's own name behind it. */
export const fullName = ({ user_name, real_name }: Account) =>
  real_name ? `${user_name}(${real_name})` : user_name

/** A record on its way to the page that edits it, and back. */
interface Handed extends Apart {
  /** 1 a department, 2 a project. */
  type: 1 | 2
  index: number
}

/**
 * Lets the approvers of a department or project be edited on a page of their own. What comes back is put into its
 * entry: everything, or the approvers alone.
 */
export function useApart(entries: (type: 1 | 2) => Apart[], takes: 'all' | 'approvers' = 'all') {
  const back = useResultFields({ auditItemData: undefined as Handed | undefined, update_dp_data: 0 })
  onShow(() => {
    const { auditItemData: edited, update_dp_data } = back
    back.update_dp_data = 0
    const entry = update_dp_data && edited && entries(edited.type)[edited.index]
    if (!entry) return
    entry.user_list = edited.user_list
    if (takes === 'approvers') return
    const { is_one_approve, is_audit_by_group, audit_in_order } = edited
    Object.assign(entry, { is_one_approve, is_audit_by_group, audit_in_order })
  })
  return (type: 1 | 2, index: number, mode: Mode) => {
    const { item_id, item_name, user_list } = entries(type)[index]!
    storage.set('auditItemData', { type, index, item_id, item_name, user_list, ...mode })
    openPage('auditProjectUserSet')
  }
}
