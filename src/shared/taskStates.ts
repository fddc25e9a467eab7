/** State of a production task (`status`). The first three depend on its approval. */
export const taskStates = { draft: 1, awaitingApproval: 2, running: 3, completed: 4, void: 5 } as const
