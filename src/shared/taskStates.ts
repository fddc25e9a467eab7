/** The states of a task. The first three follow from its approval. */
export const states = { draft: 1, waits: 2, runs: 3, completed: 4, void: 5 } as const
