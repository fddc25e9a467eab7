import { type UnwrapNestedRefs, reactive } from 'vue'
import type { Fields } from '@/common/serviceClient'
import { type RecordOptions, useRecord } from '../record/useRecord'

interface ReportOptions<
  Criteria,
  Address extends string,
  Action extends string,
  Part extends string,
> extends Omit<RecordOptions<Address, Action, Part, true>, 'fields' | 'exists' | 'loaded'> {
  fields: (criteria: Criteria) => Fields
}

/**
 * One question and its figures, for a report that is no list. Its criteria stand above the figures, and are always what
 * these answer: where a question is refused or fails, the user is told and they go back.
 *
 *     const report = useReport({ period: today }, { service, action, fields: ({ period }) => ({ start_time: period }) })
 *     <PeriodBar :period="report.criteria.period" kind="month" @change="report.count({ period: $event })" />
 *     <RecordGate :record="report.figures"> … {{ report.figures.info.Profit }}
 */
export function useReport<
  Criteria extends object,
  Address extends string,
  Action extends string,
  Part extends string = '',
>(start: Criteria, { fields, ...options }: ReportOptions<UnwrapNestedRefs<Criteria>, Address, Action, Part>) {
  const criteria = reactive(start)
  /** What has changed since the figures came, as it was then. */
  let before: Partial<Criteria> = {}
  let question = 0
  const figures = useRecord<Address, Action, Part>({
    ...options,
    fields: () => fields(criteria),
    loaded: () => (before = {}),
  })

  /** Asks anew, with other criteria than before. */
  async function count(changes: Partial<Criteria> = {}) {
    const mine = ++question
    for (const name in changes) if (!(name in before)) before[name] = (criteria as Criteria)[name]
    Object.assign(criteria, changes)
    await figures.load()
    if (mine !== question) return
    Object.assign(criteria, before)
    before = {}
  }
  return { criteria, figures, count }
}
