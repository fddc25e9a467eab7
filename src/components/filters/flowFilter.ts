/** What a list of money movements is narrowed to. */
export interface FlowFilter {
  /** A kind of flow; '' for all. */
  flow_type: number | ''
  start_time: string
  end_time: string
}

export const everyFlow = (): FlowFilter => ({ flow_type: '', start_time: '', end_time: '' })

/** The filter as a request's fields: a period counts only with both of its ends. */
export const flowFields = ({ flow_type, start_time, end_time }: FlowFilter) => ({
  ...(flow_type && { flow_type }),
  ...(start_time && end_time && { start_time, end_time }),
})
