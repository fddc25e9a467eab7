import type { UnwrapNestedRefs } from 'vue'
import type { Fields } from '@/common/serviceClient'
import { type RecordOptions, useRecord } from '../record/useRecord'
import { useCriteria } from './useCriteria'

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
  const { criteria, asks, answers, count } = useCriteria(start)
  const figures = useRecord<Address, Action, Part>({
    ...options,
    fields: () => asks(fields),
    loaded: answers,
  })
  return { criteria, figures, count: (changes: Partial<Criteria> = {}) => count(changes, figures.load) }
}
