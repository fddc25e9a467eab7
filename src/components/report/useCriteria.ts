import { type UnwrapNestedRefs, reactive } from 'vue'

/**
 * What stands above a report, and is always what its figures answer: where a question is refused or fails, the criteria go
 * back. The question says when it is asked and when it was answered.
 *
 *     const { criteria, asks, answers, count } = useCriteria({ period: today })
 *     const list = usePagedList({ …, fields: () => asks(({ period }) => ({ start_time: period })), loaded: answers })
 *     <PeriodBar :period="criteria.period" kind="month" @change="count({ period: $event }, list.load)" />
 */
export function useCriteria<Criteria extends object>(start: Criteria) {
  const criteria = reactive(start)
  let answered = { ...criteria }
  let asked = answered
  let question = 0
  return {
    criteria,
    asks<Fields>(fields: (criteria: UnwrapNestedRefs<Criteria>) => Fields): Fields {
      asked = { ...criteria }
      return fields(criteria)
    },
    answers() {
      answered = asked
      Object.assign(criteria, answered)
    },
    /** Asks anew, with other criteria than before. */
    async count(changes: Partial<Criteria>, load: () => Promise<unknown>) {
      const mine = ++question
      Object.assign(criteria, changes)
      await load()
      if (mine === question) Object.assign(criteria, answered)
    },
  }
}
