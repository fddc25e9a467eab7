import { expect, test } from 'vitest'
import { openBooks } from '../books'
import { fillBooks } from '.'

test.each(['00:00:05', '08:20:00', '23:59:00'])(
  'made at %s, the demonstration enters nothing that lies ahead',
  (hour) => {
    const [db, now] = [openBooks(), `2026-03-18 ${hour}`]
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
