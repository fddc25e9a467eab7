import { ref } from 'vue'
import { callService, silent } from '@/common/serviceClient'
import { EmployeeServiceUrl, UserServiceUrl } from '@/shared/services'
import { type UserAccount, userLabel } from '@/components/approvers/approvers'

// The readers of a template's reports: users of the app, and employees in the employee app.

type Code = number | string
export type ReaderKind = 'user' | 'employee'
/** A reader as the template stores him: with `user_id` and `user_name`, or with `employee_id` and `employee_name`. */
export type ReportReader = Record<`${ReaderKind}_id`, Code> & Record<`${ReaderKind}_name`, string>

export interface ReaderOption {
  id: Code
  name: string
  /** Text in the selection list. */
  label: string
}

const sources = {
  user: {
    service: UserServiceUrl,
    action: 'GetUserList',
    rows: 'UserList',
    limit: 1000,
    options: silent,
    labelOf: userLabel,
  },
  employee: {
    service: EmployeeServiceUrl,
    action: 'GetEmployeeList',
    rows: 'EmployeeList',
    limit: 200,
    options: {},
    labelOf: ({ real_name = '' }: UserAccount) => real_name,
  },
}

/**
 * Loads the users or employees who can be selected as readers of work reports. Returns a ref, undefined until they are
 * loaded.
 */
export function useReaderOptions(kind: ReaderKind) {
  const { service, action, rows, limit, options, labelOf } = sources[kind]
  const readers = ref<ReaderOption[]>()
  void callService(service, action, { pageSize: limit, pageIndex: 1 }, options).then((reply) => {
    if (reply)
      readers.value = reply[rows].map((account: UserAccount) => ({
        id: account.id,
        name: account.real_name || account.user_name,
        label: labelOf(account),
      }))
  })
  return readers
}
