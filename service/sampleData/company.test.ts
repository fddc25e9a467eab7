import { expect, test } from 'vitest'
import { openDatabase } from '../core'
import { fillBooks } from './'

test.each(['00:00:05', '08:20:00', '23:59:00'])(
  'the demo created at %s contains no record in the future',
  (time) => {
    const [db, now] = [openDatabase(), `2026-03-18 ${time}`]
    fillBooks(db, now)
    const ahead = db
      .prepare(
        `select kind, add_time, date from records
       where add_time > @now or last_modify_time > @now or (kind = 'punch' and date > @now)
       union all select 'operation', add_time, '' from operations where add_time > @now`,
      )
      .all({ now })
    expect(ahead).toEqual([])
  },
)
