/** Filter of a list of money movements. */
export interface FlowFilter {
  /** Code of a kind of movement, '' for all. */
  flow_type: number | ''
  start_time: string
  end_time: string
}

export const emptyFlowFilter = (): FlowFilter => ({ flow_type: '', start_time: '', end_time: '' })

/** Converts a filter of money movements to request fields. Empty criteria are left out. */
export const flowRequestFields = ({ flow_type, start_time, end_time }: FlowFilter) => ({
  ...(flow_type && { flow_type }),
  ...(start_time && { start_time }),
  ...(end_time && { end_time }),
})
