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
 * Loads a report that comes as one record. Returns its `criteria`, its `figures` (see `useRecord`), and `reload(changes)`,
 * which loads the report with changed criteria. If that fails, the previous criteria come back.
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
