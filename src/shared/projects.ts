/** Status of a project (`status`). */
export const projectStatuses = { running: 1, completed: 2 } as const

/** Where a project is in the list (`position`): at the end, at the beginning, or by its own number. */
export const projectPositions = { last: 1, first: 2, byNumber: 3 } as const
