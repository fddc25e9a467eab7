import { shallowRef } from 'vue'
import { onReloadFlag } from '@/common/flags'
import { callService, silent } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'

type Code = number | string

/** A node of the rights tree: a group, a module in it, or an operation of the module. */
export interface RightsNode {
  title: string
  type?: string
  is_checked: Code
  child?: RightsNode[]
}
export const isChecked = (node: { is_checked: Code }) => node.is_checked === 1

/** Checks or unchecks a node and all nodes below it. */
export function setAllChecked(node: RightsNode, checked: boolean): void {
  node.is_checked = checked ? 1 : 0
  node.child?.forEach((child) => setAllChecked(child, checked))
}
/** Checks or unchecks an operation in the rights tree. If it is unchecked, its `module` is unchecked, too. */
export function toggleOperation(operation: RightsNode, module: RightsNode): void {
  operation.is_checked = isChecked(operation) ? 0 : 1
  if (!isChecked(operation)) module.is_checked = 0
}

/** A named set of rights, or a role. */
export interface RightsTemplate {
  id: Code
  role_name: string
}
/**
 * Loads the templates that can replace a user's rights.
 * - `templates`: ref with the list of templates, empty until they are loaded.
 * - `loadTemplateRights(template)` resolves with the rights tree of a template, or with undefined if the request fails.
 */
export function useRightsTemplates() {
  const templates = shallowRef<RightsTemplate[]>([])
  const load = async () => {
    const allRows = { pageSize: 1000, pageIndex: 1, is_template: 1 }
    const reply = await callService(UserServiceUrl, 'GetRoleList2', allRows, silent)
    if (reply) templates.value = reply.RoleList ?? []
  }
  void load()
  onReloadFlag('sync_template_data', load)
  /** Returns the rights tree of a template, or undefined if the request fails. */
  async function loadTemplateRights({ id }: RightsTemplate) {
    const reply = await callService(
      UserServiceUrl,
      'GetRoleInfo2',
      { role_id: id, is_template: 1 },
      { overlay: true },
    )
    return reply?.RoleInfo.role_value_list as RightsNode[] | undefined
  }
  return { templates, loadTemplateRights }
}

/**
 * Resolves with a rights tree, or with undefined if the request fails. The user gets no message. `action` is the action of
 * `UserService` that returns the tree, such as 'GetRoleValueList'.
 */
export async function loadRightsTree(action: string, fields: Record<string, unknown>) {
  const reply = await callService(UserServiceUrl, action, fields, silent)
  return reply?.role_value_list as RightsNode[] | undefined
}
