import { type UnwrapNestedRefs, reactive } from 'vue'

/**
 * Holds the criteria of a report with a list, such as its period. If loading fails, the previous criteria come back.
 *
 *     const { criteria, toRequestFields, confirmCriteria, reload } = useCriteria({ period: today })
 *     const list = usePagedList({
 *       …,
 *       fields: () => toRequestFields(({ period }) => ({ start_time: period })),
 *       onFirstPage: confirmCriteria, // needed: the list has loaded, so the criteria stay
 *     })
 *     reload({ period: '2026-3-1' }, list.load) // changes the period and loads the list
 *     criteria.period // the current period
 *
 * For a report that comes as one record, use `useReport`.
 */
export function useCriteria<Criteria extends object>(initial: Criteria) {
  const criteria = reactive(initial)
  /** The criteria of the figures on the screen. They come back if another request fails. */
  let loadedCriteria = { ...criteria }
  /** The criteria of the latest request. */
  let requestedCriteria = loadedCriteria
  let lastReload = 0
  return {
    criteria,
    /** Converts the criteria to request fields. Call it when the request is sent. */
    toRequestFields<Fields>(fields: (criteria: UnwrapNestedRefs<Criteria>) => Fields): Fields {
      requestedCriteria = { ...criteria }
      return fields(criteria)
    },
    /** Call it when the reply has arrived: its criteria are now the ones to go back to. */
    confirmCriteria() {
      loadedCriteria = requestedCriteria
      Object.assign(criteria, loadedCriteria)
    },
    /** Changes the criteria and calls `load`. */
    async reload(changes: Partial<Criteria>, load: () => Promise<unknown>) {
      const currentReload = ++lastReload
      Object.assign(criteria, changes)
      await load()
      const isLatest = currentReload === lastReload
      if (isLatest) Object.assign(criteria, loadedCriteria)
    },
  }
}
