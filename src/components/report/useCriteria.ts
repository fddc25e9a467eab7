import { type UnwrapNestedRefs, reactive } from 'vue'

/**
 * Holds the criteria of a report with a list, such as its period. For a report that comes as one record, use `useReport`.
 * - `criteria`: the current criteria, a reactive object.
 * - `reload(changes, load)`: changes some criteria and calls `load`. If loading fails, the previous criteria come back.
 * - `toRequestFields(convert)`: returns `convert(criteria)`. Call it for each request.
 * - `confirmCriteria()`: call it when the list has loaded. Otherwise, `reload` brings the previous criteria back.
 *
 *     const { criteria, toRequestFields, confirmCriteria, reload } = useCriteria({ period: today })
 *     const fields = () => toRequestFields(({ period }) => ({ start_time: period }))
 *     const list = usePagedList({ …, fields, onFirstPage: confirmCriteria })
 *     reload({ period: '2026-3-1' }, list.load)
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
