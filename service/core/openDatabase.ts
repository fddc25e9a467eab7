import { existsSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import Database from 'better-sqlite3'
import { hashFiles } from './hashFiles.mjs'
import { auditStatuses } from '../../src/shared/approvals'
import { nextRevision, type Db } from './database'
import { briefIndexColumns, fieldColumns, linkColumns } from './kind'
import { ledgerColumns } from './ledgerFields'
import { reportChangedMonths } from './changedMonths'
import { recalculateRunningBalances, registerUnitFunctions } from './posting'
import { rebuildAll } from './rebuild'
import { compactText, normalizePhoneOrName, toSearchText } from './searchText'
import { hiddenItemTables, visibilityColumns } from './visibility'

const zeroColumn = (name: string) => `${name} integer not null default 0`

const tables = `
-- The last id. Records and the rows in them share one sequence.
create table if not exists sequence (last integer not null);
insert into sequence select 1000 where not exists (select 1 from sequence);

-- All records. 'book' is the id of their account book, or of the company for records that its books share. 'fields' contains
-- the record's own fields as JSON; the columns before it repeat some of them for lists.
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
  ${fieldColumns.join(', ')},
  -- Cached ledger balances, see ledgerFields.ts.
  ${ledgerColumns.map(zeroColumn).join(', ')},
  words text not null default '',
  fields text not null,
  approval text
);

-- The present effects of each record on ledgers, under the record's date.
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

-- The history of cost prices, from all records in effect, see prices.ts.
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
  quantity real not null default 1,
  shown integer not null
);

-- Cost of a base unit of each product since each moment, see records/costs. 'record' is the product, 'position' the order within
-- the day.
create table if not exists product_costs (
  record integer not null,
  book integer not null,
  day text not null,
  position integer not null,
  cost real not null,
  material_cost real not null default 0,
  primary key (record, day, position)
) without rowid;

-- Products whose prices have changed, and have still to reach the records below 'before_record'. See costUpdates.ts.
create table if not exists cost_updates (
  record integer primary key,
  book integer not null,
  before_record integer not null,
  since text not null default '',
  ${zeroColumn('depth')}
);

-- Which records reference a record, or have done so, see references.ts.
create table if not exists mentions (
  named integer not null,
  record integer not null,
  primary key (named, record)
) without rowid;

-- Every change of a balance, in the order of entry, with the balance of the item and of the whole ledger after it. Rows are
-- only ever added. Ledgers that only list events have none.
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

-- Who has to decide on a record, or on a request to revoke its approval. 'now' is 0 for those whose turn comes later.
create table if not exists awaited (
  record integer not null,
  book integer not null,
  code integer not null,
  user_id integer not null,
  now integer not null
);
-- The decisions of approvers.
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

-- Which records, or rows of them, a user has read.
create table if not exists readings (
  user_id integer not null,
  record integer not null,
  book integer not null,
  primary key (user_id, record)
) without rowid;

-- The operation log.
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

-- Copies of records in other books, so that copying again only adds new records.
create table if not exists copies (
  original integer not null,
  book integer not null,
  copy integer not null,
  primary key (book, original)
) without rowid;

-- Passwords and session keys are only stored as hashes.
create table if not exists passwords (user_id integer primary key, hash text not null);
create table if not exists sessions (hash text primary key, user_id integer not null, last_used text not null);

-- Recent saves by idempotency key, so that a retry doesn't save the same twice.
create table if not exists saves (
  user_id integer not null,
  save_key text not null,
  hash text not null,
  id integer,
  time text not null,
  primary key (user_id, save_key)
);
`

const listIndexColumns = `book, kind, deleted, date, id, audit_status, user_id, add_time, last_modify_time,
  ${ledgerColumns.join(', ')}, ${fieldColumns.filter((name) => !['date', 'payee_id', 'project_id'].includes(name)).join(', ')}`
const indexes = `
-- These four contain all columns that lists need.
create index if not exists records_in_brief on records
  (book, kind, deleted, ${[...briefIndexColumns, ...ledgerColumns].join(', ')});
create index if not exists records_in_lists on records (${listIndexColumns}, project_id, payee_id, words);
create index if not exists records_of_party on records (payee_id, ${listIndexColumns}, project_id) where payee_id > 0;
create index if not exists records_of_project on records (project_id, ${listIndexColumns}, payee_id) where project_id > 0;

-- All columns that decide whether a user can see a record, see visibility.ts.
create index if not exists records_by_id on records (${visibilityColumns.join(', ')});

${linkColumns.map((name) => `create index if not exists records_by_${name} on records (${name}) where ${name} > 0;`).join('\n')}
create index if not exists records_numbered on records (book, length(number), number) where number is not null;
create index if not exists records_awaiting on records (book, payee_id, kind) where audit_status = ${auditStatuses.pending} and deleted = 0;
-- Login names are unique.
create unique index if not exists records_login on records (fields ->> '$.user_name') where kind = 'user' and deleted = 0;
create index if not exists records_shared on records (fields ->> '$.share_key') where kind = 'share' and deleted = 0;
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
create index if not exists operations_by_time on operations (book, add_time, id, user_id);
`

/** Adds missing columns to a table. Returns whether there were any. */
function addColumns(db: Db, table: string, wanted: readonly string[]): boolean {
  const existing = (db.pragma(`table_info(${table})`) as { name: string }[]).map(({ name }) => name)
  const missing = wanted.filter((column) => !existing.includes(column.split(' ')[0]!))
  for (const column of missing) db.exec(`alter table ${table} add column ${column}`)
  return missing.length > 0
}

/**
 * Opens a database, creates missing tables and migrates data from older versions. `source` is one of:
 * - the path of a file
 * - ':memory:': a new database in memory
 * - the `Buffer` of a serialized database, which is copied into memory
 */
export function openDatabase(source: string | Buffer = ':memory:'): Db {
  const inFile = typeof source === 'string' && source !== ':memory:'
  if (inFile) mkdirSync(dirname(source), { recursive: true })
  // How long to wait while another process writes the file, in milliseconds: long enough for a busy machine.
  const db = new Database(source, { timeout: 20_000 })
  try {
    return configure(db, inFile)
  } catch (error) {
    db.close()
    throw error
  }
}

/** Registers the SQL functions, sets the options of SQLite, and creates or migrates the tables. */
function configure(db: Db, inFile: boolean): Db {
  registerUnitFunctions(db)
  const textFunctions = {
    normalizePhoneOrName,
    compactText,
    toSearchText: (text: string) => toSearchText([text]),
  }
  for (const [name, run] of Object.entries(textFunctions))
    db.function(name, { deterministic: true }, (text) => run(`${text ?? ''}`))
  db.function('nextRevision', nextRevision)
  db.pragma('cache_size = -65536')
  if (inFile) {
    // Memory mapping makes reading from all over a large file faster.
    db.pragma('mmap_size = 2147418112')
    // Changing the journal mode fails while another process has the file open. An older version that is still running would
    // go on writing by its own rules after the migration.
    if (!isMigrated(db)) db.pragma('journal_mode = delete')
    // With these two, a save that was answered survives a crash of the process and of the machine.
    db.pragma('journal_mode = wal')
    db.pragma('synchronous = full')
  }
  db.exec(tables)
  if (inFile) migrate(db)
  db.exec(indexes)
  // Temporary data of queries stays in memory, as files would take longer than the queries. Creating indexes may use files.
  db.pragma('temp_store = memory')
  db.exec(hiddenItemTables)
  return db
}

/** Copies a database to a new file with the permissions `mode`. There is no such file until the copy is complete. */
export function copyDatabase(db: Db, target: string, mode?: number): void {
  const incomplete = `${target}.incomplete`
  try {
    writeFileSync(incomplete, '', { mode }) // also empties what an interrupted copy has left
    db.prepare('vacuum into ?').run(incomplete)
    renameSync(incomplete, target)
  } finally {
    rmSync(incomplete, { force: true })
  }
}

const codeFolders = ['.', '../records', '../features', '../../src/shared'].map((path) =>
  fileURLToPath(new URL(path, import.meta.url)),
)
/** Hash of all code that determines what is calculated from records, as a number for SQLite's `user_version`. */
export const codeVersion = parseInt(hashFiles(codeFolders).slice(0, 8), 16) | 0

/** Whether a file was last written by this version of the code. */
const isMigrated = (db: Db) => db.pragma('user_version', { simple: true }) === codeVersion

/**
 * Migrates a file if the code has changed: adds columns, and rebuilds everything that is calculated from the records. Copies
 * from before the last two updates stay beside the file, so that the operator can go back.
 */
function migrate(db: Db): void {
  if (isMigrated(db)) return
  const copy = `${db.name}-before-update`
  const run = db.transaction(() => {
    if (isMigrated(db)) return // by another process in the meantime
    // Other versions have other indexes, and older ones triggers.
    const existing = db.prepare('select type, name from sqlite_master where sql is not null').all()
    for (const { type, name } of existing as { type: string; name: string }[])
      if (type !== 'table') db.exec(`drop ${type} "${name}"`)
    addColumns(db, 'records', [
      ...fieldColumns,
      'revision integer not null default 1',
      ...['owner_id', ...ledgerColumns].map(zeroColumn),
    ])
    // Unfinished cost updates continue with the present columns.
    for (const { name } of db.pragma('table_info(cost_updates)') as { name: string }[])
      if (name === 'price' || name === 'source') db.exec(`alter table cost_updates drop column ${name}`)
    addColumns(db, 'prices', ['quantity real not null default 1'])
    addColumns(db, 'product_costs', ['material_cost real not null default 0'])
    addColumns(db, 'cost_updates', ["since text not null default ''", zeroColumn('depth')])
    if (addColumns(db, 'movements', ['balance', 'total_balance'].map(zeroColumn)))
      recalculateRunningBalances(db)
    // Older versions stored the time of the sign-in. These sessions count as used today.
    if (db.prepare("select 1 from pragma_table_info('sessions') where name = 'time'").get())
      db.exec('alter table sessions rename column time to last_used; update sessions set last_used = date()')
    db.exec('drop table if exists costs') // replaced by `product_costs`
    db.exec(indexes)
    reportChangedMonths(db, copy, () => rebuildAll(db))
    db.pragma(`user_version = ${codeVersion}`)
  })
  if (existsSync(copy)) renameSync(copy, `${copy}-2`)
  copyDatabase(db, copy, statSync(db.name).mode)
  try {
    run.immediate()
  } catch (error) {
    rmSync(copy) // the file itself is unchanged
    throw error
  }
}
