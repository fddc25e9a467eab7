/** Status of a reminder (`status`, in page queries `task_status`). */
export const reminderStatuses = { pending: 1, done: 2 } as const

/** Status of a form template in lists (`status`). Elsewhere, a paused template has 0. */
export const templateStatuses = { inUse: 1, paused: 2 } as const

/** Whether employees can punch at a place (`status`). */
export const punchPlaceStatuses = { on: 1, off: 2 } as const

/** Whether a punch counts (`status_int`, in requests `status`). */
export const punchStatuses = { valid: 1, invalid: 2 } as const

/** Dates for which the page of reminders opens (`task_select_item_id` in its query). */
export const reminderPeriods = { all: 0, today: 1, week: 2, month: 3 } as const

/** How often a reminder repeats (`reminder_mode`). */
export const reminderIntervals = { day: 1, week: 2, month: 3, quarter: 4, year: 5 } as const

/** Whether a punch has been read (`is_read` of punches). Messages and reports use 0 and 1 instead. */
export const punchReadStates = { unread: 1, read: 2 } as const
