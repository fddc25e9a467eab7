/**
 * Direction in which a task moves goods (`op_type`). `forward`: materials are issued, products are put into stock. `back`:
 * they are returned.
 */
export const moveDirections = { forward: 1, back: 2 } as const
export type MoveDirection = (typeof moveDirections)[keyof typeof moveDirections]

/** Who carries out a task: the company itself or a supplier (`task_type` of materials). */
export const workshopTypes = { own: 1, outsourced: 2 } as const

/** What an inspection has checked (`acceptance_type`): the finished product, or one of the procedures. */
export const inspectionTypes = { product: 1, procedure: 2 } as const

/** Progress of a stage of a task, such as the issue of its materials (`material_step` …). */
export const stageProgress = { notStarted: 0, started: 1, done: 2 } as const
