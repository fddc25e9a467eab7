/** Status of an employee (`status`). Forms only offer those who are employed. */
export const employeeStatuses = { employed: 1, left: 2 } as const

/** Calendar of the birthday of an employee or a member (`birthday_type`). */
export const birthdayCalendars = { solar: 1, lunar: 2 } as const
