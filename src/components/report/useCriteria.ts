import { type UnwrapNestedRefs, reactive } from 'vue'

/**
 * Returns the reactive criteria of a report (e.g. its period) and functions that keep them in line with the figures shown:
 * if a request with new criteria is refused or fails, the previous criteria come back. `useReport` does this for a single
 * record.
 *
 *     const { criteria, toRequestFields, confirmCriteria, reload } = useCriteria({ period: today })
 *     const fields = () => toRequestFields(({ period }) => ({ start_time: period }))
 *     const list = usePagedList({ …, fields, onFirstPage: confirmCriteria })
 *     <PeriodBar :period="criteria.period" kind="month" @change="reload({ period: $event }, list.load)" />
 */
export function useCriteria<Criteria extends object>(initial: Criteria) {
  const criteria = reactive(initial)
  let confirmed = { ...criteria }
  let requested = confirmed
  let lastReload = 0
  return {
    criteria,
    /** Converts the criteria to request fields. Call it when the request is sent. */
    toRequestFields<Fields>(fields: (criteria: UnwrapNestedRefs<Criteria>) => Fields): Fields {
      requested = { ...criteria }
      return fields(criteria)
    },
    /** Call it when the reply has arrived: its criteria are now the ones to go back to. */
    confirmCriteria() {
      confirmed = requested
      Object.assign(criteria, confirmed)
    },
    /** Changes the criteria and calls `load`. */
    async reload(changes: Partial<Criteria>, load: () => Promise<unknown>) {
      const currentReload = ++lastReload
      Object.assign(criteria, changes)
      await load()
      if (currentReload === lastReload) Object.assign(criteria, confirmed)
    },
  }
}
