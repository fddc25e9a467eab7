/** Whether a project's figures count amounts on the day of the deal or of the payment (`project_detail_show_type`). */
export const projectFigureBases = { deal: 1, payment: 2 } as const
export type ProjectFigureBasis = (typeof projectFigureBases)[keyof typeof projectFigureBases]

/** What counts in the company's profit (`profit_statistics_mode`): all deals, or only money that was paid. */
export const profitModes = { accrual: 1, cash: 2 } as const
export type ProfitMode = (typeof profitModes)[keyof typeof profitModes]

/** Types of records that can be linked to the profit of an order or contract (`relation_type`). */
export const profitLinkTypes = { expense: 1, income: 2, payable: 3, receivable: 4, purchase: 6 } as const
export type ProfitLinkType = (typeof profitLinkTypes)[keyof typeof profitLinkTypes]
