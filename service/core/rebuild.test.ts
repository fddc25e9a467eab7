import { expect, test, vi } from 'vitest'
import { openDatabase } from './'
import { createTestBooks, fillBooks } from '../sampleData'
import { fieldColumns } from './kind'
import { rebuildAll } from './rebuild'

test('rebuilding corrects outdated data of all kinds of records, and changes nothing else', () => {
  const db = openDatabase()
  fillBooks(db, '2026-03-15')
  db.exec(`
    delete from mentions; -- also contains former references
    -- Decided when a product is outsourced. Today's prices would lead to another decision.
    update records set fields = json_replace(fields, '$.holds_material', 1)`)
  rebuildAll(db)
  const read = () => ({
    records: db.prepare('select * from records').all(),
    effects: db
      .prepare(
        'select record, ledger, item, party, flow, amount, charge, quantity, date from effects order by 1, 2, 3, 4, 5',
      )
      .all(),
    awaited: db.prepare('select * from awaited order by record, rowid').all(),
    mentions: db.prepare('select * from mentions').all(),
  })
  const before = read()
  rebuildAll(db)
  expect(read()).toEqual(before)
  db.exec(`
    update records set ${fieldColumns.map((name) => `${name} = null`).join()} where id % 2;
    update records set words = '' where id % 3 = 0;
    update records set fields = json_set(fields, '$.paytype_name', '') where fields ->> 'paytype_id' < 0;
    update effects set amount = amount + 1 where record % 5 = 0;
    update effects set date = '2000-01-01' where record % 7 = 0;
    delete from effects where record % 11 = 0;
    -- Fields that a new version adds.
    update records set fields = json_remove(fields, '$.attach_list') where fields ->> 'attach_list' = '[]';
    update records set fields = json_remove(fields, '$.remark') where fields ->> 'remark' = '';
    delete from awaited;
    delete from mentions`)
  rebuildAll(db)
  expect(read()).toEqual(before)
})

test('a damaged record is reported and stays, and the others are rebuilt', () => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {})
  const db = createTestBooks('2026-03-15')
  const [damaged, intact] = db.prepare("select id from records where kind = 'income' limit 2").pluck().all()
  db.prepare("update records set fields = '{' where id = ?").run(damaged)
  db.exec('delete from effects')
  rebuildAll(db)
  expect(report).toHaveBeenCalledExactlyOnceWith(
    expect.stringContaining(`record ${damaged} `),
    expect.anything(),
  )
  const countEffects = db.prepare('select count(*) from effects where record = ?').pluck()
  expect(countEffects.get(damaged)).toBe(0)
  expect(countEffects.get(intact)).toBeGreaterThan(0)
})
