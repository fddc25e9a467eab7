/** Type of a user (`user_type`). */
export const userTypes = { subAccount: 0, administrator: 1 } as const

/** What a code in a text message confirms (`code_type`). */
export const messageCodeTypes = {
  register: 1,
  recoverPassword: 2,
  cancelAccount: 3,
  changeMobile: 4,
  /** Clears or deletes an account book. */
  clearBook: 5,
} as const

/** Whether the current user can edit another one (`role_type` in lists of users). */
export const roleTypes = { editable: 1, fixed: 2 } as const

/** Second step of the sign-in (`secure_login_mode`). `both` asks for the code only if the fingerprint isn't available. */
export const secureLoginModes = { none: 0, code: 1, fingerprint: 2, both: 3 } as const

/** Whether a user can see only the selected records, or all others (`user_select_data_mode_…`). */
export const scopeModes = { allowed: 1, forbidden: 2 } as const

/** Whether each user has rights of his own, or those of his role (`user_manage_mode`). */
export const rightsModes = { perUser: 1, byRole: 2 } as const

/** Which records the permissions of a user restrict (`classifyType` in page queries). */
export const userScopeCodes = {
  counterparties: 1,
  accounts: 2,
  handlers: 3,
  projects: 4,
  departments: 5,
  incomeCategories: 6,
  expenseCategories: 7,
} as const

/**
 * Which records the permissions of an employee restrict (`classifyType` in page queries). The codes differ from
 * `userScopeCodes`. `employees` is no permission: it selects several employees for a form.
 */
export const employeeScopeCodes = {
  counterparties: 1,
  accounts: 2,
  handlers: 3,
  employees: 4,
  projects: 5,
  incomeCategories: 6,
  expenseCategories: 7,
} as const
