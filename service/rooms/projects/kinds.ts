import { answers, attachments, code, date, kind, text, type Stored } from '../../books'
import { place } from '../../books/fields'

/** On unless somebody says otherwise. */
const on: typeof code = { ...code, empty: 1 }

/** What bills, orders and claims are tagged with, to see what it cost and brought. A shop is one with `is_shop` 1. */
export const project = kind(
  'project',
  {
    project_name: text,
    begin_date: date,
    end_date: date,
    director_id: code,
    director_name: text,
    /** 1 in progress, 2 completed. */
    status: on,
    /** 0 stopped: no longer offered. */
    is_enabled: on,
    sort_id: place,
    is_shop: code,
    remark: text,
    attach_list: attachments,
    answers,
  },
  { module: 'project_list', called: 'project_name', search: ['project_name', 'director_name', 'remark'] },
)
export type Project = Stored<(typeof project)['shape']>
