import type { Book } from './book'
import { sql, type Db } from './database'
import { type Dataset, datasetOf, datasets } from './datasets'
import { type Effect, type Kind, kinds } from './kind'
import { updateCachedBalances } from './ledgerFields'
import { ledgers, scheduleBalanceCheck, wouldBreakRuleWithout } from './ledgers'
import { deleteMessages } from './messages'
import { lockCondition, periodLockMessage } from './periodLocks'
import { recalculateRunningBalances } from './posting'
import { updateProducts } from './prices'
import { clearReferences, findBlockingReferences } from './references'
import { refuse } from './refusal'
import { markDeletedInSettings } from './settingReferences'

type BookRef = Pick<Book, 'db' | 'id'>

/** Tables with data about records, each with a column `record`. */
const dependentTables = [
  'effects',
  'prices',
  'product_costs',
  'cost_updates',
  'movements',
  'awaited',
  'decided',
  'readings',
]

/**
 * Deletes all records in an account book for good. The book itself and its operation log stay. Returns the paths of uploaded
 * files that no record uses any more. The caller has to delete these files.
 */
export function eraseBook({ db, id }: BookRef): string[] {
  const files = findFiles(db, id)
  sql(db, 'delete from mentions where record in (select id from records where book = ?)').run(id)
  for (const table of [...dependentTables, 'copies', 'records'])
    sql(db, `delete from ${table} where book = ?`).run(id)
  return findUnusedFiles(db, files)
}

/**
 * Deletes the company with this `id` for good, with its books, users and sessions. Returns the paths of uploaded files that
 * no record uses any more. The caller has to delete these files.
 */
export function eraseCompany({ db, id }: BookRef): string[] {
  const idsOf = (kind: string) =>
    sql(db, 'select id from records where book = ? and kind = ?').pluck().all(id, kind) as number[]
  for (const user of idsOf('user'))
    for (const table of ['passwords', 'sessions']) sql(db, `delete from ${table} where user_id = ?`).run(user)
  const books = [...idsOf('accountBook'), id]
  const files = books.flatMap((book) => eraseBook({ db, id: book }))
  for (const book of books) sql(db, 'delete from operations where book = ?').run(book)
  sql(db, 'delete from records where id = ?').run(id)
  return findUnusedFiles(db, files)
}

/** Query for the ids of the records that are to be cleared, see `selectClearedRecords`. */
const clearedIds = 'select id from records_to_clear'

/**
 * Deletes all records of the chosen datasets, such as 'income', from a book for good. Throws a refusal if some of the
 * records are locked or still needed. Returns the paths of uploaded files that no record uses any more. The caller has to
 * delete these files.
 */
export function clearDatasets(book: Book, chosen: Dataset[]): string[] {
  const { db, id } = book
  requireClearable(book, chosen)
  markDeletedInSettings(book, clearedIds)
  clearReferences(book, clearedIds)
  // These have to be found before the records are deleted.
  const files = findFiles(db, id, `and id in (${clearedIds})`)
  const balanceChanges = sql(
    db,
    `select ledger, item, party, flow, -sum(amount) as amount, -sum(charge) as charge, -sum(quantity) as quantity
     from effects where record in (${clearedIds}) group by ledger, item, party, flow`,
  ).all() as Required<Effect>[]
  const repricedProducts = sql(db, `select distinct product from prices where record in (${clearedIds})`)
    .pluck()
    .all() as number[]
  const movedProducts = balanceChanges
    .filter(({ ledger }) => ledgers.get(ledger)?.determinesCosts?.(book))
    .map(({ item }) => item)

  deleteClearedRecords(book)

  recalculateRunningBalances(db, id)
  for (const change of balanceChanges) updateCachedBalances(book, change)
  updateProducts(book.withHiddenRecords, new Set([...repricedProducts, ...movedProducts]), {
    areCleared: true,
  })
  scheduleBalanceChecks(book, balanceChanges)
  return findUnusedFiles(db, files)
}

/** Deletes the records in `records_to_clear`, with everything that only concerns them. */
function deleteClearedRecords(book: Book): void {
  const { db, id } = book
  for (const table of dependentTables) sql(db, `delete from ${table} where record in (${clearedIds})`).run()
  sql(db, `delete from mentions where record in (${clearedIds})`).run()
  sql(db, `delete from copies where copy in (${clearedIds})`).run()
  deleteMessages(book, clearedIds)
  // Period locks of deleted projects and approvers of deleted templates have no use any more.
  sql(
    db,
    `delete from records where book = ? and (kind = 'seal' and project_id in (${clearedIds})
       or kind = 'auditSetting' and fields ->> 'module_id' in (${clearedIds}))`,
  ).run(id)
  sql(db, `delete from records where id in (${clearedIds})`).run()
}

/** Balances that still have effects have to keep the rules of their ledgers, as after any other change. */
function scheduleBalanceChecks(book: Book, balanceChanges: Required<Effect>[]): void {
  const findEffect = sql(
    book.db,
    'select 1 from effects where book = ? and ledger = ? and item = ? and party = ? limit 1',
  )
  const deletedRecordId = 0
  for (const change of balanceChanges)
    if (findEffect.get(book.id, change.ledger, change.item, change.party))
      scheduleBalanceCheck(book, deletedRecordId, change)
}

/** Fills the temporary table `records_to_clear` with the records of the chosen datasets and those that they own. */
function selectClearedRecords({ db, id }: Book, chosen: Dataset[]): void {
  db.exec(
    'create temp table if not exists records_to_clear (id integer primary key); delete from records_to_clear',
  )
  const sorts = sql(db, 'select distinct kind, type from records where book = ?').all(id) as RecordSort[]
  const add = sql(
    db,
    'insert into records_to_clear select id from records where book = ? and kind = ? and type is ?',
  )
  for (const { kind, type } of sorts) {
    const dataset = kinds.has(kind) && datasetOf(kinds.get(kind)!, type)
    if (dataset && chosen.includes(dataset)) add.run(id, kind, type)
  }
  const addOwned = sql(
    db,
    `insert or ignore into records_to_clear select id from records where book = ? and abs(owner_id) in (${clearedIds})`,
  )
  while (addOwned.run(id).changes) continue // owned records can own others
}

/** Returns the names of the kinds that pass a test, as JSON for a query. */
const kindNames = (test: (kind: Kind) => unknown) =>
  JSON.stringify([...kinds.values()].filter(test).map(({ name }) => name))

interface RecordSort {
  kind: string
  type: unknown
}
/** Returns the title of a record's dataset, as users see it in the list of datasets. */
const datasetTitle = ({ kind, type }: RecordSort): string => {
  const dataset = datasetOf(kinds.get(kind)!, type)
  return dataset ? datasets[dataset].title : kinds.get(kind)!.title
}

/**
 * Throws a refusal if the chosen datasets can't be cleared, because some of their records are locked or still needed. The
 * message tells the user which other datasets to select, or which ones to deselect.
 */
export function requireClearable(book: Book, chosen: Dataset[]): void {
  selectClearedRecords(book, chosen)
  requireUnlocked(book)
  const dependencies = findDependencies(book)
  if (!dependencies.length) return
  const suggest = (keepsMore: boolean) => ({
    keepsMore,
    titles: findDependentDatasets(book, chosen, keepsMore, dependencies),
  })
  // If most datasets are chosen, the user probably wants to keep the rest: then suggest to keep more, otherwise to clear
  // more.
  const likely = suggest(chosen.length * 2 > Object.keys(datasets).length)
  // If that list gets too long, take the other suggestion if it is shorter.
  const other = likely.titles.length > maxSuggested ? suggest(!likely.keepsMore) : likely
  const { keepsMore, titles } = other.titles.length < likely.titles.length ? other : likely

  const quoteAll = (list: string[]) => list.map((title) => `“${title}”`).join('、')
  const causes = [...new Set(dependencies.map((each) => (keepsMore ? each.dependent : each.required)))]
  const shownCauses = causes.length > 2 ? `“${causes[0]}”等${causes.length}类数据` : quoteAll(causes)
  refuse(
    keepsMore
      ? `保留${shownCauses}时,还需保留${quoteAll(titles)},请一并取消勾选`
      : `清除${shownCauses}时,还需清除${quoteAll(titles)},请一并勾选`,
  )
}
const maxSuggested = 6

/**
 * Returns the titles of the datasets that have to be kept as well (`keepsMore`), or to be cleared as well, until no record
 * that stays needs a cleared one.
 */
function findDependentDatasets(
  book: Book,
  chosen: Dataset[],
  keepsMore: boolean,
  dependencies: Dependency[],
): string[] {
  const titles = new Set<string>()
  while (dependencies.length) {
    const before = titles.size
    for (const { dependent, required } of dependencies) titles.add(keepsMore ? required : dependent)
    if (titles.size === before) break
    const isSuggested = (dataset: Dataset) => titles.has(datasets[dataset].title)
    const isCleared = (dataset: Dataset) =>
      keepsMore
        ? chosen.includes(dataset) && !isSuggested(dataset)
        : chosen.includes(dataset) || isSuggested(dataset)
    selectClearedRecords(book, (Object.keys(datasets) as Dataset[]).filter(isCleared))
    dependencies = findDependencies(book)
  }
  return [...titles]
}

/** Refuses to clear records to which a period lock applies. */
function requireUnlocked(book: Book): void {
  const findLock = sql(
    book.db,
    `select seals.fields from records each
       left join records whole on whole.id = each.owner_id and each.kind in (select value from json_each(@kindsOfParts))
       join records seals on ${lockCondition}
     where each.id in (${clearedIds}) and each.deleted = 0 and each.kind in (select value from json_each(@kindsWithLocks)) limit 1`,
  ).pluck()
  const fields = findLock.get({
    kindsWithLocks: kindNames((kind) => kind.hasPeriodLocks),
    kindsOfParts: kindNames((kind) => kind.belongsTo),
  }) as string
  if (fields) refuse(periodLockMessage(fields))
}

/** Titles of two datasets: records of `dependent` stay, and need records of `required` that are to be cleared. */
interface Dependency {
  dependent: string
  required: string
}

/**
 * Finds the datasets that stay and need cleared ones: as the owner of their records, by a reference, or by changes of their
 * balances.
 */
function findDependencies(book: Book): Dependency[] {
  const { db } = book
  const findSort = sql(db, 'select kind, type from records where id = ?')
  const titleOf = (record: number) => datasetTitle(findSort.get(record) as RecordSort)
  const findOwner = sql(
    db,
    `select abs(owner_id) from records where id = ? and abs(owner_id) in (${clearedIds})`,
  ).pluck()
  /** Returns the record that the user has chosen. Owned records are only cleared because of their owner. */
  const topOwner = (record: number): number => {
    const owner = findOwner.get(record) as number | undefined
    return owner ? topOwner(owner) : record
  }

  const found = new Map<string, Dependency>()
  for (const [remainingId, clearedId] of [
    ...findRemainingOwners(book),
    ...findChangesOfClearedBalances(book),
    ...findBlockingReferences(book, clearedIds),
    ...findUsesOfClearedAmounts(book),
  ]) {
    const dependency = { dependent: titleOf(remainingId), required: titleOf(topOwner(clearedId)) }
    found.set(`${dependency.dependent} ${dependency.required}`, dependency)
  }
  return [...found.values()]
}

/** Ids of two records: one that stays, and a cleared one that it needs. */
type NeededRecord = [remainingId: number, clearedId: number]

/** Finds records that stay, but own cleared ones. Parts don't count, as they can be deleted without their parent. */
function findRemainingOwners({ db }: Book): NeededRecord[] {
  const owned = sql(
    db,
    `select max(owner.id) as owner, max(each.id) as cleared
     from records each join records owner on owner.id = each.owner_id
     where each.id in (${clearedIds}) and each.owner_id > 0 and owner.id not in (${clearedIds})
       and each.kind not in (select value from json_each(?))
     group by owner.kind, owner.type, each.kind, each.type`,
  ).all(kindNames((kind) => kind.belongsTo)) as { owner: number; cleared: number }[]
  return owned.map(({ owner, cleared }) => [owner, cleared])
}

/** Finds records that stay, but have changed the balance of a cleared account, debt, product or counterparty. */
function findChangesOfClearedBalances({ db, id }: Book): NeededRecord[] {
  const changes = sql(
    db,
    `select record, item, party from effects where book = ? and record not in (${clearedIds})
       and (item in (${clearedIds}) or party in (${clearedIds})) group by item, party`,
  ).all(id) as { record: number; item: number; party: number }[]
  const findCleared = sql(db, 'select 1 from records_to_clear where id = ?')
  return changes.flatMap(({ record, item, party }) =>
    [item, party].filter((each) => findCleared.get(each)).map((each): NeededRecord => [record, each]),
  )
}

/** Finds records that stay, but have used up a balance that cleared ones have provided, such as an advance. */
function findUsesOfClearedAmounts(book: Book): NeededRecord[] {
  const { db, id } = book
  const sharedBalances = sql(
    db,
    `select ledger, item, party from effects where book = @id and record in (${clearedIds})
     intersect select ledger, item, party from effects where book = @id and record not in (${clearedIds})`,
  ).all({ id }) as Required<Pick<Effect, 'ledger' | 'item' | 'party'>>[]
  const findChanges = (condition: string) =>
    sql(
      db,
      `select min(record) from effects join records on records.id = record
       where effects.book = @id and ledger = @ledger and item = @item and party = @party and record ${condition}
       group by records.kind, type`,
    ).pluck()
  const uses = findChanges(`not in (${clearedIds}) and min(effects.amount, quantity) < 0`)
  const sources = findChanges(`in (${clearedIds}) and max(effects.amount, quantity) > 0`)
  return sharedBalances
    .filter((balance) => wouldBreakRuleWithout({ book, ...balance }, clearedIds))
    .flatMap((balance) => {
      const sourceIds = sources.all({ id, ...balance }) as number[]
      const useIds = uses.all({ id, ...balance }) as number[]
      return useIds.flatMap((use) => sourceIds.map((source): NeededRecord => [use, source]))
    })
}

/** Query for the texts with paths of uploaded files. Approvals contain those of corrections and decisions. */
const textsWithFiles = `select fields || ifnull(approval, '') as text from records where text like '%/files/%'`

/** Returns the paths of uploaded files in the records of a book. */
const findFiles = (db: Db, book: number, where = '') =>
  extractFilePaths(sql(db, `${textsWithFiles} and book = ? ${where}`).pluck().all(book) as string[])
const extractFilePaths = (texts: string[]) => [
  ...new Set(texts.flatMap((text) => text.match(/\/files\/\w+(\.\w+)?/g) ?? [])),
]

/** Returns those files that no record contains any more. */
function findUnusedFiles(db: Db, files: string[]): string[] {
  if (!files.length) return []
  const used = new Set(extractFilePaths(sql(db, textsWithFiles).pluck().all() as string[]))
  return files.filter((path) => !used.has(path))
}
