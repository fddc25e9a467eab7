import { mkdirSync } from 'node:fs'
import { dirname } from 'node:path'
import Database from 'better-sqlite3'
import { Book } from './book'
import type { Db } from './database'
import { columns, kinds } from './kind'

const tables = `
-- Ids of everything, records and their lines, come from one sequence.
create table if not exists sequence (last integer not null);
insert into sequence select 1000 where not exists (select 1 from sequence);

-- 'book' is the account book that a record belongs to, or the company for what its books share.
create table if not exists records (
  id integer primary key,
  book integer not null,
  kind text not null,
  deleted integer not null default 0,
  audit_status integer not null default 3,
  user_id integer not null default 0,
  add_time text not null,
  last_modify_time text not null,
  ${columns.join(', ')},
  words text not null default '',
  fields text not null,
  approval text
);

-- What each record does as it stands now, under the record's date.
create table if not exists effects (
  record integer not null,
  book integer not null,
  ledger text not null,
  item integer not null,
  party integer not null,
  flow integer not null,
  amount integer not null,
  charge integer not null,
  quantity integer not null,
  date text not null
);

-- Every change that records made to a balance, in order. Rows are only ever added.
create table if not exists movements (
  id integer primary key,
  book integer not null,
  ledger text not null,
  item integer not null,
  party integer not null,
  flow integer not null,
  amount integer not null,
  charge integer not null,
  quantity integer not null,
  record integer not null,
  operation text not null,
  user_id integer not null,
  time text not null
);

-- How each kind was declared when its records were last worked out.
create table if not exists declarations (kind text primary key, text text not null);

-- A password's digest and a session's key are kept only as hashes.
create table if not exists passwords (user_id integer primary key, hash text not null);
create table if not exists sessions (hash text primary key, user_id integer not null, time text not null);
`

const indexes = `
create index if not exists records_in_lists on records
  (book, kind, deleted, date, id, audit_status, user_id, add_time, last_modify_time,
   ${columns.filter((name) => name !== 'date').join(', ')}, words);
-- Nobody signs in under another's name.
create unique index if not exists records_login on records (fields ->> '$.user_name') where kind = 'user' and deleted = 0;
create index if not exists effects_of_record on effects (record);
create index if not exists effects_of_items on effects
  (book, ledger, item, date, record, party, flow, amount, charge, quantity);
create index if not exists effects_of_party on effects (book, ledger, party, amount, charge, quantity);
create index if not exists movements_of_item on movements (book, ledger, item, id, amount, charge);
create index if not exists movements_of_ledger on movements (book, ledger, id, amount, charge);
`

/** Opens the books of a file, of memory alone (':memory:'), or a copy of books that were serialized. */
export function openBooks(source: string | Buffer = ':memory:'): Db {
  const inFile = typeof source === 'string' && source !== ':memory:'
  if (inFile) mkdirSync(dirname(source), { recursive: true })
  const db = new Database(source)
  db.pragma('cache_size = -65536')
  if (inFile) {
    // An answered save survives a lost process and a lost machine.
    db.pragma('journal_mode = wal')
    db.pragma('synchronous = full')
  }
  db.exec(tables)
  if (inFile) keepUp(db)
  db.exec(indexes)
  return db
}

/**
 * Brings a file up to the kinds as they are declared today: where a declaration has changed, what lists go by and
 * what the records do to the books is worked out anew from the records.
 */
function keepUp(db: Db): void {
  const there = (db.pragma('table_info(records)') as { name: string }[]).map(({ name }) => name)
  const missing = columns.filter((name) => !there.includes(name))
  const kept = new Map(db.prepare('select kind, text from declarations').raw().all() as [string, string][])
  const stale = [...kinds.values()].flatMap((kind) => {
    const text = JSON.stringify([columns, kind.column, kind.search, `${kind.effects}`])
    return kept.get(kind.name) === text ? [] : [{ kind, text }]
  })
  db.transaction(() => {
    if (missing.length) db.exec('drop index if exists records_in_lists')
    for (const name of missing) db.exec(`alter table records add column ${name}`)
    for (const { kind, text } of stale) {
      const records = db.prepare('select id, book from records where kind = ?').all(kind.name)
      for (const { id, book } of records as { id: number; book: number }[])
        new Book(db, book, { user: { id: 0, name: '' }, now: '' }).renew(kind, id)
      db.prepare('insert or replace into declarations values (?, ?)').run(kind.name, text)
    }
  })()
}
