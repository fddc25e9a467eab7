import { reactive } from 'vue'
import { UserServiceUrl } from '@/shared/services'
import { useRecord } from '@/components/record/useRecord'
import type { Check } from '@/components/save/useSave'
import { usePage } from '@/shell/pages'
import type { BookChoice } from './useByBook'

type Code = number | string

export interface Account {
  id: Code
  user_name: string
  real_name: string
  telephone: string
  /** 0 in use, 1 paused. */
  is_lock: Code
  role_id?: Code
  role_name?: string
  book_list?: BookChoice[]
  [field: string]: unknown
}

/** An account that a page edits; `id` 0 for one that is about to be made. */
export function useAccount(id: Code, loaded: () => unknown = () => {}) {
  const page = usePage()
  const account = reactive<Account>({ id, user_name: '', real_name: '', telephone: '', is_lock: 0 })
  /** Takes the account as a service sends it. */
  function take(info: Account) {
    Object.assign(account, info)
    if (account.user_name) page.title = `编辑${account.user_name}信息`
  }
  const record = useRecord({
    service: UserServiceUrl,
    action: 'GetUserInfo',
    info: 'UserInfo',
    fields: () => ({ id }),
    loaded(info) {
      take(info)
      loaded()
    },
  })
  return { account, record, take }
}

/** Where an account of somebody else is made and changed: with rights of its own (`user_manage_mode` 1), or with those of a role. */
export const accountEditor = (user_manage_mode: Code) =>
  user_manage_mode === 1 ? 'editorEmployees' : 'editorEmployeesBase'

export const accountChecks = (account: Account, isNew: boolean, password: string): Check[] => [
  [!account.user_name, '登录账号不能为空'],
  [!account.real_name, '姓名不能为空'],
  [isNew && password.length < 6, '登录密码不能小于6位'],
]
/** What the first step saves. */
export const accountFields = (account: Account, isNew: boolean, password: string) => ({
  ...(isNew ? { password } : { id: account.id }),
  is_lock: account.is_lock,
  user_name: account.user_name,
  real_name: account.real_name,
  telephone: account.telephone,
})
