/** Status of a counterparty (`status`). Forms no longer offer disabled ones. */
export const counterpartyStatuses = { active: 1, disabled: 2 } as const

/** Whether the picker of counterparties begins with customers or suppliers (`default_type`). */
export const counterpartyRoles = { customer: 1, supplier: 2 } as const
export type CounterpartyRole = (typeof counterpartyRoles)[keyof typeof counterpartyRoles]
