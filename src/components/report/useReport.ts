import type { UnwrapNestedRefs } from 'vue'
import type { Fields } from '@/common/serviceClient'
import { type RecordOptions, useRecord } from '../record/useRecord'
import { useCriteria } from './useCriteria'

interface ReportOptions<
  Criteria,
  Address extends string,
  Action extends string,
  Part extends string,
> extends Omit<RecordOptions<Address, Action, Part, true>, 'fields' | 'exists' | 'onLoaded'> {
  fields: (criteria: Criteria) => Fields
}

/**
 * Loads a report that is one record. For a report that is a list, use `useCriteria`.
 * - `initial`: the criteria at first, such as the period.
 * - `fields`: returns the request fields for the current criteria.
 *
 * The result contains:
 * - `criteria`: the current criteria of the report.
 * - `figures`: the loaded report, see `useRecord`.
 * - `reload(changes)`: changes some criteria and loads the report again. If that fails, the previous criteria come back.
 *
 *     const report = useReport({ period: today }, { service, action, fields: ({ period }) => ({ start_time: period }) })
 *     <PeriodBar :period="report.criteria.period" kind="month" @change="report.reload({ period: $event })" />
 *     <RecordGate :record="report.figures"> … {{ report.figures.info.Profit }}
 */
export function useReport<
  Criteria extends object,
  Address extends string,
  Action extends string,
  Part extends string = '',
>(
  initial: Criteria,
  { fields, ...options }: ReportOptions<UnwrapNestedRefs<Criteria>, Address, Action, Part>,
) {
  const { criteria, toRequestFields, confirmCriteria, reload } = useCriteria(initial)
  const figures = useRecord<Address, Action, Part>({
    ...options,
    fields: () => toRequestFields(fields),
    onLoaded: confirmCriteria,
  })
  return { criteria, figures, reload: (changes: Partial<Criteria> = {}) => reload(changes, figures.load) }
}
