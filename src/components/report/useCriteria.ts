import { type UnwrapNestedRefs, reactive } from 'vue'

/**
 * Holds the `criteria` of a report, such as its period. If the report can't be loaded with new criteria, the previous
 * criteria come back. For a report that comes as one record, use `useReport` instead.
 *
 *     const { criteria, toRequestFields, confirmCriteria, reload } = useCriteria({ period: today })
 *     const fields = () => toRequestFields(({ period }) => ({ start_time: period }))
 *     const list = usePagedList({ …, fields, onFirstPage: confirmCriteria })   // confirms the criteria when the list has loaded
 *     reload({ period: '2026-3-1' }, list.load)                                // changes the criteria and loads the list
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
