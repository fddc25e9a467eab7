/** How work is paid: by the piece or by the hour (`charging_type`). */
export const chargingTypes = { piece: 1, time: 2 } as const
export type ChargingType = (typeof chargingTypes)[keyof typeof chargingTypes]

/** Whether a wage or a commission has been paid (`status`, in requests also `pay_status`). */
export const payStatuses = { unpaid: 1, paid: 2 } as const

/** Whether reported work is on a wage sheet, which pays it (`status`). */
export const workStatuses = { unpaid: 1, onWageSheet: 2 } as const

/** Whether a line of a wage sheet is on a payroll (`status`). */
export const wageLineStatuses = { onPayroll: 1, notOnPayroll: 2 } as const
