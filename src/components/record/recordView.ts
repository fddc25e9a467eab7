import type { State } from '../listItems/listItem'
import type { Action } from './actionBar.vue'
import type { LinkedRecord } from './linkedRecords.vue'

/** What a row is called, what it says, and whether it shows; without that it shows when it says something. */
export type Fact = [label: string, value: unknown, when?: unknown]

/** A row that a tap does something with: it leads on, or shows what it does at its right end. */
export interface TapFact {
  label: string
  value?: unknown
  does?: string
  run: () => unknown
}

export const shownFacts = <Row extends Fact | TapFact>(rows: Row[]) =>
  rows.filter((row) => !Array.isArray(row) || (row.length > 2 ? row[2] : row[1]))

/** A part of a record's page. It shows when it has something to say. */
export type Section =
  | { title?: string; facts: (Fact | TapFact)[]; more?: Fact[] }
  | { title: string; records: LinkedRecord[]; button?: string }
  | { title: string; text: string }
  /** 'files': what is attached to the record. Any other name: a part that the page draws itself, in the slot of this name. */
  | 'files'
  | (string & {})

/** What a page shows of its record, and what can be done with it. */
export interface RecordView {
  /** Stands above everything. What was deleted says so by itself; this says it better. */
  notice?: string | false
  head?: { title?: string; amount: number | string; out?: boolean; state?: State; text?: string }
  sections: Section[]
  /** Shows its approval as plain lists whatever the order, or not at all. */
  trail?: 'plain' | false
  actions?: Action[]
}

/** The answers to the company's own fields, each under its title. */
export const answersOf = ({ attribute_list }: { attribute_list?: any[] | null }) =>
  (attribute_list ?? []).map(({ field_title, field_value }): Fact => [field_title, field_value])

/** Whether the user may do it now. */
export const isOpen = (action: Action) => !('when' in action) || action.when === true || action.when === 1
