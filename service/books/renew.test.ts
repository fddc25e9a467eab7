import { expect, test } from 'vitest'
import { openBooks } from '.'
import { fillBooks } from '../company'
import { columns } from './kind'
import { renewAll } from './renew'

test('opening by new code writes what it sees otherwise, of records of every kind, and nothing else', () => {
  const db = openBooks()
  fillBooks(db, '2026-03-15')
  db.exec('delete from mentions') // what records named before they were changed
  renewAll(db)
  const kept = () => ({
    records: db.prepare('select * from records').all(),
    effects: db
      .prepare(
        'select record, ledger, item, party, flow, amount, charge, quantity, date from effects order by 1, 2, 3, 4, 5',
      )
      .all(),
    awaited: db.prepare('select * from awaited order by record, rowid').all(),
    mentions: db.prepare('select * from mentions').all(),
  })
  const before = kept()
  renewAll(db)
  expect(kept()).toEqual(before)
  db.exec(`
    update records set ${columns.map((name) => `${name} = null`).join()} where id % 2;
    update records set words = '' where id % 3 = 0;
    update records set fields = json_set(fields, '$.paytype_name', '') where fields ->> 'paytype_id' < 0;
    update effects set amount = amount + 1 where record % 5 = 0;
    update effects set date = '2000-01-01' where record % 7 = 0;
    delete from effects where record % 11 = 0;
    delete from awaited;
    delete from mentions`)
  renewAll(db)
  expect(kept()).toEqual(before)
})
