import { computed, reactive, ref, shallowRef } from 'vue'
import { onFlag } from '@/common/flags'
import { ask } from '@/common/serviceClient'
import { UserServiceUrl } from '@/common/services'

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

/** An account book, and whether the account may use it. */
export interface BookChoice {
  book_id: Code
  book_name: string
  is_checked: Code
}

/** Something that is set for each account book: fetched once, and saved when its book is left. */
interface ByBook<List> {
  fetch: (book: Code) => Promise<List | undefined>
  save: (book: Code, list: List) => unknown
}

/**
 * What stands on the screen always belongs to the book that is named there, in whatever order replies come; what was
 * changed for a book stays as long as the page.
 */
export function useByBook<List extends object>({ fetch, save }: ByBook<List>) {
  const lists = reactive(new Map<string, List>()) as Map<string, List>
  const book = ref<BookChoice>()
  const id = computed(() => String(book.value?.book_id ?? ''))
  const failed = ref(false)
  const list = computed(() => lists.get(id.value))

  async function show(next: BookChoice) {
    book.value = next
    const key = String(next.book_id)
    failed.value = false
    if (lists.has(key)) return
    const fetched = await fetch(next.book_id)
    if (fetched && !lists.has(key)) lists.set(key, fetched)
    if (!fetched && id.value === key) failed.value = true
  }
  /** Saves what stands there. */
  const leave = () => (list.value && book.value ? save(book.value.book_id, list.value) : undefined)
  return reactive({
    book,
    list,
    failed,
    show,
    leave,
    put: (next: List) => void lists.set(id.value, next),
    /** To another book, or again to the one that couldn't be read. */
    switchTo(next: BookChoice) {
      if (String(next.book_id) === id.value && list.value) return
      void leave()
      void show(next)
    },
  })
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
    const reply = await ask(UserServiceUrl, 'GetRoleList2', all, quiet)
    if (reply) templates.value = reply.RoleList ?? []
  }
  void load()
  onFlag('sync_template_data', load)
  /** The rights that a template grants. */
  async function rightsOf({ id }: Template) {
    const reply = await ask(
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
  const reply = await ask(UserServiceUrl, action, fields, { refused: 'silent', failed: 'silent' })
  return reply?.role_value_list as RightsNode[] | undefined
}
