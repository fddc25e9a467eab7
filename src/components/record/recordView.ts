import type { RecordState } from '../listItems/listItem'
import type { Action } from './actionBar.vue'
import type { LinkedRecord } from './linkedRecords.vue'

/** A row of a detail page. It shows if `when` is truthy; without `when`, if the value is. */
export type DetailRow = [label: string, value: unknown, when?: unknown]
/** Third part of a row that shows even without a value: `['单位', info.unit, evenIfEmpty]`. */
export const evenIfEmpty = true

/** A row of a detail page that runs something when it is tapped. */
export interface TappableRow {
  label: string
  value?: unknown
  /** Shown at the right end instead of an arrow. */
  actionLabel?: string
  run: () => unknown
}

/** Returns the rows that have a value, or whose own condition (`when`) holds. Tappable rows always show. */
export const visibleRows = <Row extends DetailRow | TappableRow>(rows: Row[]) =>
  rows.filter((row) => !Array.isArray(row) || (row.length > 2 ? row[2] : row[1]))

/** A section of a detail page. One without visible rows or records is hidden. */
export type Section =
  | { title?: string; rows: (DetailRow | TappableRow)[]; more?: DetailRow[] }
  | { title: string; records: LinkedRecord[]; button?: string }
  | { title: string; text: string }
  /** 'files': the attachments of the record. Any other name: the slot of this name. */
  | 'files'
  | (string & {})

/** Describes the content of a `<RecordPage>`. */
export interface RecordView {
  /** A message above the header. Deleted records have one by default; false hides it. */
  notice?: string | false
  /** `out`: the amount is money that went out. */
  head?: { title?: string; amount: number | string; out?: boolean; state?: RecordState; text?: string }
  sections: Section[]
  /** 'plain' shows the approval history as plain lists, false hides it. */
  approvalHistory?: 'plain' | false
  actions?: Action[]
}

/** Returns the record's custom fields (`attribute_list`) as rows of a detail page. */
export const customFieldRows = ({ attribute_list }: { attribute_list?: any[] | null }) =>
  (attribute_list ?? []).map(({ field_title, field_value }): DetailRow => [field_title, field_value])

/** Returns whether the button of an action shows: its `when` is true or 1, or missing. */
export const isActionAvailable = (action: Action) =>
  !('when' in action) || action.when === true || action.when === 1
