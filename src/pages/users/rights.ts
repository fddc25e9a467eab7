import { shallowRef } from 'vue'
import { onFlag } from '@/common/flags'
import { callService } from '@/common/serviceClient'
import { UserServiceUrl } from '@/shared/services'

type Code = number | string

/** One level of the rights tree: a group, a module or an operation. */
export interface RightsNode {
  title: string
  type?: string
  is_checked: Code
  child?: RightsNode[]
}
export const isOn = (node: { is_checked: Code }) => node.is_checked === 1

/** Turns a node on or off, with all that lies below it. */
export function setAll(node: RightsNode, on: boolean): void {
  node.is_checked = on ? 1 : 0
  node.child?.forEach((each) => setAll(each, on))
}
/** An operation taken back takes its module's mark with it. */
export function flip(operation: RightsNode, module: RightsNode): void {
  operation.is_checked = isOn(operation) ? 0 : 1
  if (!isOn(operation)) module.is_checked = 0
}

export interface Template {
  id: Code
  role_name: string
}
/** Templates of rights, for the rights of the book on the screen to begin with. */
export function useTemplates() {
  const templates = shallowRef<Template[]>([])
  const load = async () => {
    const all = { pageSize: 1000, pageIndex: 1, is_template: 1 }
    const quiet = { refused: 'silent', failed: 'silent' } as const
    const reply = await callService(UserServiceUrl, 'GetRoleList2', all, quiet)
    if (reply) templates.value = reply.RoleList ?? []
  }
  void load()
  onFlag('sync_template_data', load)
  /** The rights that a template grants. */
  async function rightsOf({ id }: Template) {
    const reply = await callService(
      UserServiceUrl,
      'GetRoleInfo2',
      { role_id: id, is_template: 1 },
      { overlay: true },
    )
    return reply?.RoleInfo.role_value_list as RightsNode[] | undefined
  }
  return { templates, rightsOf }
}

/** The tree of an action that answers with one. */
export async function rightsTree(action: string, fields: Record<string, unknown>) {
  const reply = await callService(UserServiceUrl, action, fields, { refused: 'silent', failed: 'silent' })
  return reply?.role_value_list as RightsNode[] | undefined
}
