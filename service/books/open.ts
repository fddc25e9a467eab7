import { createHash } from 'node:crypto'
import { mkdirSync, readFileSync, readdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import Database from 'better-sqlite3'
import { addUp, readMeasures } from './booking'
import type { Db } from './database'
import { brief, columns, links } from './kind'
import { renewAll } from './renew'
import { ledgerColumns } from './ledgerFields'
import { hiddenItems } from './scope'
import { watchSealed } from './sealedMonths'
import { findable, meant, plain } from './words'

const nought = (name: string) => `${name} integer not null default 0`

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
  revision integer not null default 1,
  owner_id integer not null default 0,
  ${columns.join(', ')},
  -- What ledgers say of it: see ledgerFields.ts.
  ${ledgerColumns.map(nought).join(', ')},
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

-- What records that stand say that goods cost: see prices.ts.
create table if not exists prices (
  record integer not null,
  book integer not null,
  product integer not null,
  day text not null,
  until text not null,
  said integer not null,
  ratio real not null,
  price real not null,
  each real,
  shown integer not null
);

-- Which records name a record, or have done so: see references.ts.
create table if not exists mentions (
  named integer not null,
  record integer not null,
  primary key (named, record)
) without rowid;

-- Every change that records made to a balance, in order, with the balances that it left: its item's, and the whole
-- ledger's. Rows are only ever added.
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
  time text not null,
  balance integer not null default 0,
  total_balance integer not null default 0
);

-- Who has to decide on a record, or on a request to take it back; 'now' is 0 for those whose turn comes later.
create table if not exists awaited (
  record integer not null,
  book integer not null,
  code integer not null,
  user_id integer not null,
  now integer not null
);
-- What was decided, by whom.
create table if not exists decided (
  id integer primary key,
  record integer not null,
  book integer not null,
  code integer not null,
  user_id integer not null,
  passed integer not null,
  command text not null,
  time text not null
);

-- What each user has read: records, or lines of them.
create table if not exists readings (
  user_id integer not null,
  record integer not null,
  book integer not null,
  primary key (user_id, record)
) without rowid;

-- The operation log: what users have done, in words.
create table if not exists operations (
  id integer primary key,
  book integer not null,
  user_id integer not null,
  user_name text not null,
  action_type text not null,
  app_type text not null,
  remark text not null,
  add_time text not null
);

-- What was copied into another book, so that copying again adds only what is new.
create table if not exists copies (
  original integer not null,
  book integer not null,
  copy integer not null,
  primary key (book, original)
) without rowid;

-- A password's digest and a session's key are kept only as hashes.
create table if not exists passwords (user_id integer primary key, hash text not null);
create table if not exists sessions (hash text primary key, user_id integer not null, time text not null);

-- What users have saved of late, by the app's own key for it, so that a save whose reply was lost is not booked twice.
create table if not exists saves (
  user_id integer not null,
  save_key text not null,
  hash text not null,
  id integer,
  time text not null,
  primary key (user_id, save_key)
);
`

const listed = `book, kind, deleted, date, id, audit_status, user_id, add_time, last_modify_time,
  ${ledgerColumns.join(', ')}, ${columns.filter((name) => !['date', 'payee_id', 'project_id'].includes(name)).join(', ')}`
// Lists are read from these alone. They are made once the rows are as they should be.
const lists = `
create index if not exists records_in_brief on records
  (book, kind, deleted, ${[...brief, ...ledgerColumns].join(', ')});
create index if not exists records_in_lists on records (${listed}, project_id, payee_id, words);
create index if not exists records_of_party on records (payee_id, ${listed}, project_id) where payee_id > 0;
create index if not exists records_of_project on records (project_id, ${listed}, payee_id) where project_id > 0;
`
const indexes = `
${links.map((name) => `create index if not exists records_by_${name} on records (${name}) where ${name} > 0;`).join('\n')}
create index if not exists records_numbered on records (book, length(number), number) where number is not null;
create index if not exists records_awaiting on records (book, payee_id, kind) where audit_status = 1 and deleted = 0;
-- Nobody signs in under another's name.
create unique index if not exists records_login on records (fields ->> '$.user_name') where kind = 'user' and deleted = 0;
create index if not exists effects_of_record on effects (record);
create index if not exists effects_of_items on effects
  (book, ledger, item, date, record, party, flow, amount, charge, quantity);
create index if not exists effects_at_party on effects
  (book, ledger, party, item, date, record, flow, amount, charge, quantity);
create index if not exists prices_of_record on prices (record);
create index if not exists prices_of_product on prices
  (book, product, day desc, said desc, ratio, until, shown, each, price);
create index if not exists prices_of_unit on prices
  (book, product, ratio, day desc, said desc, until, shown, price) where ratio <> 1;
create index if not exists movements_of_record on movements (record, book, ledger);
create index if not exists movements_left_item on movements (book, ledger, item, id, balance);
create index if not exists movements_left_ledger on movements (book, ledger, id, total_balance);
create index if not exists awaited_by_record on awaited (record);
create index if not exists awaited_by_user on awaited (user_id, book, now, code);
create index if not exists decided_by_user on decided (user_id, book, code);
create index if not exists decided_by_record on decided (record, user_id);
create index if not exists copies_by_copy on copies (copy);
create index if not exists operations_by_time on operations (book, add_time, id);
`

/** Adds the columns that a table lacks; true when there were any. */
function addColumns(db: Db, table: string, wanted: readonly string[]): boolean {
  const there = (db.pragma(`table_info(${table})`) as { name: string }[]).map(({ name }) => name)
  const missing = wanted.filter((column) => !there.includes(column.split(' ')[0]!))
  for (const column of missing) db.exec(`alter table ${table} add column ${column}`)
  return missing.length > 0
}

/** Opens the books of a file, of memory alone (':memory:'), or a copy of books that were serialized. */
export function openBooks(source: string | Buffer = ':memory:'): Db {
  const inFile = typeof source === 'string' && source !== ':memory:'
  if (inFile) mkdirSync(dirname(source), { recursive: true })
  // Another process that writes the same file is waited for, also on a busy machine.
  const db = new Database(source, { timeout: 20_000 })
  try {
    return prepare(db, inFile)
  } catch (error) {
    db.close()
    throw error
  }
}

function prepare(db: Db, inFile: boolean): Db {
  const version = inFile ? codeVersion() : 0
  readMeasures(db)
  for (const [name, run] of Object.entries({ meant, plain, findable: (text: string) => findable([text]) }))
    db.function(name, { deterministic: true }, (text) => run(`${text ?? ''}`))
  db.pragma('cache_size = -65536')
  if (inFile) {
    // Records all over a large file are read in place.
    db.pragma('mmap_size = 2147418112')
    // Whoever serves these books by other code would go on by it after the change: while he is there, this is refused.
    if (!isUp(db, version)) db.pragma('journal_mode = delete')
    // An answered save survives a lost process and a lost machine.
    db.pragma('journal_mode = wal')
    db.pragma('synchronous = full')
  }
  db.exec(tables)
  if (inFile) keepUp(db, version)
  db.exec(lists + indexes)
  // What a question lays aside for a moment needs no file, which takes longer than the question. Making an index may.
  db.pragma('temp_store = memory')
  db.exec(hiddenItems)
  return db
}

/** Old indexes cover fewer columns, or have gone, as have triggers; those that are as they should be stay. */
function dropOldIndexes(db: Db): void {
  const definition = (text: string) => text.replace(/^.*?index (if not exists )?/i, '').trim()
  const wanted = new Set(
    (lists + indexes)
      .replace(/^--.*$/gm, '')
      .split(';')
      .map((text) => definition(text.trim())),
  )
  const there = db
    .prepare(
      "select type, name, sql from sqlite_master where type in ('index', 'trigger') and sql is not null",
    )
    .all()
  for (const { type, name, sql } of there as { type: string; name: string; sql: string }[])
    if (!wanted.has(definition(sql))) db.exec(`drop ${type} "${name}"`)
}

/** Changes with every line of the code that says what records are and do. */
function codeVersion(): number {
  const hash = createHash('md5')
  for (const folder of ['.', '../records', '../rooms', '../../src/shared']) {
    const path = fileURLToPath(new URL(folder, import.meta.url))
    for (const name of readdirSync(path, { recursive: true, encoding: 'utf8' }).toSorted())
      if (name.endsWith('.ts') && !/\.test|demo/.test(name)) hash.update(readFileSync(join(path, name)))
  }
  return hash.digest().readInt32BE()
}

const isUp = (db: Db, version: number) => db.pragma('user_version', { simple: true }) === version

/**
 * Brings a file up to the code: what lists go by, and what records do to the books, is worked out anew from the
 * records when the code has changed since.
 */
function keepUp(db: Db, version: number): void {
  if (isUp(db, version)) return
  const bringUp = db.transaction(() => {
    if (isUp(db, version)) return // another process has done it meanwhile
    dropOldIndexes(db)
    addColumns(db, 'records', [
      ...columns,
      'revision integer not null default 1',
      ...['owner_id', ...ledgerColumns].map(nought),
    ])
    if (addColumns(db, 'movements', ['balance', 'total_balance'].map(nought))) addUp(db)
    db.exec(indexes)
    watchSealed(db, () => renewAll(db))
    db.pragma(`user_version = ${version}`)
  })
  bringUp.immediate()
}
