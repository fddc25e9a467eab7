import { ref } from 'vue'
import { type CallOptions, callService } from '@/common/serviceClient'
import { EmployeeServiceUrl, UserServiceUrl } from '@/shared/services'
import { type Account, fullName } from '@/components/approvers/approvers'

// Who gets the reports on a template: users of the app, and staff in their own program.

type Code = number | string
export type Receivers = 'user' | 'employee'
/** A receiver as the template keeps it: `user_id` and `user_name`, or `employee_id` and `employee_name`. */
export type Receiver = Record<`${Receivers}_id`, Code> & Record<`${Receivers}_name`, string>

export interface Candidate {
  id: Code
  name: string
  /** What stands in the list to choose from. */
  label: string
}

const sources = {
  user: {
    service: UserServiceUrl,
    action: 'GetUserList',
    rows: 'UserList',
    most: 1000,
    options: { refused: 'silent', failed: 'silent' } as CallOptions,
    labelOf: fullName,
  },
  employee: {
    service: EmployeeServiceUrl,
    action: 'GetEmployeeList',
    rows: 'EmployeeList',
    most: 200,
    options: {},
    labelOf: ({ real_name = '' }: Account) => real_name,
  },
}

/** Those who can be chosen; undefined until they are known. */
export function useCandidates(of: Receivers) {
  const { service, action, rows, most, options, labelOf } = sources[of]
  const candidates = ref<Candidate[]>()
  void callService(service, action, { pageSize: most, pageIndex: 1 }, options).then((reply) => {
    if (reply)
      candidates.value = reply[rows].map((account: Account) => ({
        id: account.id,
        name: account.real_name || account.user_name,
        label: labelOf(account),
      }))
  })
  return candidates
}
