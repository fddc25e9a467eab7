import { reactive } from 'vue'
import { UserServiceUrl } from '@/shared/services'
import { rightsModes } from '@/shared/users'
import { useRecord } from '@/components/record/useRecord'
import type { SaveCheck } from '@/components/save/useSave'
import { usePage } from '@/shell/pages'
import type { BookOption } from './useValuePerBook'

type Code = number | string

/** The data of a user as its page edits them. */
export interface UserForm {
  id: Code
  user_name: string
  real_name: string
  telephone: string
  /** 1 if the user can't sign in. */
  is_lock: Code
  role_id?: Code
  role_name?: string
  book_list?: BookOption[]
  [field: string]: unknown
}

/**
 * Loads a user into a form. With id 0, loads the default values of a new user. `onLoaded` is called when the form is filled
 * in. Returns:
 * - `user`: the form, as a reactive object
 * - `record`: the loading state for `<RecordGate>`
 * - `fillUser(info)`: fills in the form from another reply
 */
export function useUserForm(id: Code, onLoaded: () => unknown = () => {}) {
  const page = usePage()
  const user = reactive<UserForm>({ id, user_name: '', real_name: '', telephone: '', is_lock: 0 })
  function fillUser(info: UserForm) {
    Object.assign(user, info)
    if (user.user_name) page.title = `编辑${user.user_name}信息`
  }
  const record = useRecord({
    service: UserServiceUrl,
    action: 'GetUserInfo',
    info: 'UserInfo',
    fields: () => ({ id }),
    onLoaded(info) {
      fillUser(info)
      onLoaded()
    },
  })
  return { user, record, fillUser }
}

/**
 * Returns the page that creates and edits other users. It depends on whether the company gives rights to each user or by
 * roles.
 */
export const userEditorPage = (user_manage_mode: Code) =>
  user_manage_mode === rightsModes.perUser ? 'editorEmployees' : 'editorEmployeesBase'

interface NewUserFields {
  isNew: boolean
  password: string
}
/** Returns the checks to run before a user is saved. Call it at each save. `password` is only checked for a new user. */
export const userSaveChecks = (user: UserForm, { isNew, password }: NewUserFields): SaveCheck[] => [
  [!user.user_name, '登录账号不能为空'],
  [!user.real_name, '姓名不能为空'],
  [isNew && password.length < 6, '登录密码不能小于6位'],
]
/** Returns the request fields that save the data of a user. `password` is only sent for a new user. */
export const userRequestFields = (user: UserForm, { isNew, password }: NewUserFields) => ({
  ...(isNew ? { password } : { id: user.id }),
  is_lock: user.is_lock,
  user_name: user.user_name,
  real_name: user.real_name,
  telephone: user.telephone,
})
