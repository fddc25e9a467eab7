import type { Book } from './book'
import { type BookData, bookData, dataOf } from './bookData'
import { addUp } from './booking'
import { sql, type Db } from './database'
import { type Effect, type Kind, kinds } from './kind'
import { leaveNames } from './heirs'
import { needs, touch } from './ledgers'
import { dropNotices } from './notices'
import { emptyNamings, neededBy } from './references'
import { showPrices } from './prices'
import { refuse } from './refusal'
import { follow } from './ledgerFields'
import { isHeld, sealTypes } from './seals'

type Place = Pick<Book, 'db' | 'id'>

/** What is kept about records besides themselves, each row with the record's id. */
const about = ['effects', 'prices', 'movements', 'awaited', 'decided', 'readings']

/**
 * Deletes all that a book holds, its ledger included; only the operation log stays. Nothing brings it back. Gives the
 * files that nobody names any more.
 */
export function eraseBook({ db, id }: Place): string[] {
  const files = filesIn(db, id)
  sql(db, 'delete from mentions where record in (select id from records where book = ?)').run(id)
  for (const table of [...about, 'copies', 'records']) sql(db, `delete from ${table} where book = ?`).run(id)
  return unnamed(db, files)
}

/** Deletes a company with its books, its users and whatever lets them in; gives the files that nobody names any more. */
export function eraseCompany({ db, id }: Place): string[] {
  const idsOf = (kind: string) =>
    sql(db, 'select id from records where book = ? and kind = ?').pluck().all(id, kind) as number[]
  for (const user of idsOf('user'))
    for (const table of ['passwords', 'sessions']) sql(db, `delete from ${table} where user_id = ?`).run(user)
  const all = [...idsOf('accountBook'), id]
  const files = all.flatMap((book) => eraseBook({ db, id: book }))
  for (const book of all) sql(db, 'delete from operations where book = ?').run(book)
  sql(db, 'delete from records where id = ?').run(id)
  return unnamed(db, files)
}

const going = 'select id from going'

/** Deletes some of what a book holds, and gives the files that nobody names any more. What others need stays. */
export function clearBook(book: Book, chosen: BookData[]): string[] {
  const { db, id } = book
  refuseClearing(book, chosen)
  leaveNames(book, going)
  emptyNamings(book, going)
  const files = filesIn(db, id, `and id in (${going})`)
  const moved = sql(
    db,
    `select ledger, item, party, flow, -sum(amount) as amount, -sum(charge) as charge, -sum(quantity) as quantity
     from effects where record in (${going}) group by ledger, item, party, flow`,
  ).all() as Required<Effect>[]
  const priced = sql(db, `select distinct product from prices where record in (${going})`)
    .pluck()
    .all() as number[]
  for (const table of about) sql(db, `delete from ${table} where record in (${going})`).run()
  sql(db, `delete from mentions where record in (${going})`).run()
  sql(db, `delete from copies where copy in (${going})`).run()
  dropNotices(book, going)
  // Nothing is closed or approved by a project or a template that has gone.
  sql(
    db,
    `delete from records where book = ? and (kind = 'seal' and project_id in (${going})
       or kind = 'auditSetting' and fields ->> 'module_id' in (${going}))`,
  ).run(id)
  sql(db, `delete from records where id in (${going})`).run()
  addUp(db, id)
  for (const each of moved) follow(book, each)
  showPrices(book.whole, priced, { areCleared: true })
  // What stays is held to the bounds of its ledgers, as after any other change.
  const left = sql(
    db,
    'select 1 from effects where book = ? and ledger = ? and item = ? and party = ? limit 1',
  )
  for (const each of moved) if (left.get(id, each.ledger, each.item, each.party)) touch(book, 0, each)
  return unnamed(db, files)
}

/** Notes the records that are to go: those chosen, and what belongs to them. */
function choose({ db, id }: Book, chosen: BookData[]): void {
  db.exec('create temp table if not exists going (id integer primary key); delete from going')
  const sorts = sql(db, 'select distinct kind, type from records where book = ?').all(id) as Sort[]
  const add = sql(db, 'insert into going select id from records where book = ? and kind = ? and type is ?')
  for (const { kind, type } of sorts) {
    const data = kinds.has(kind) && dataOf(kinds.get(kind)!, type)
    if (data && chosen.includes(data)) add.run(id, kind, type)
  }
  const follow = sql(
    db,
    `insert or ignore into going select id from records where book = ? and abs(owner_id) in (${going})`,
  )
  while (follow.run(id).changes) continue
}

/** The names of some kinds, for a question. */
const namesOf = (some: (kind: Kind) => unknown) =>
  JSON.stringify([...kinds.values()].filter(some).map(({ name }) => name))

interface Sort {
  kind: string
  type: unknown
}
/** What people call the data that a record is part of: by that they tick it. */
const titleOf = ({ kind, type }: Sort): string => {
  const data = dataOf(kinds.get(kind)!, type)
  return data ? bookData[data].title : kinds.get(kind)!.title
}

/**
 * Refuses to clear what is sealed, and what stays needs: what belongs to it, what it names, and what it has used up. Says what
 * to tick besides, or no longer.
 */
export function refuseClearing(book: Book, chosen: BookData[]): void {
  choose(book, chosen)
  refuseSealed(book)
  const needs = needsOf(book)
  if (!needs.length) return
  // Whoever has left out a few wants to keep them, whoever has ticked a few wants these to go: unless that takes many more.
  const way = (keeps: boolean) => ({ keeps, also: alsoTicked(book, chosen, keeps, needs) })
  let { keeps, also } = way(chosen.length * 2 > Object.keys(bookData).length)
  if (also.length > few) {
    const other = way(!keeps)
    if (other.also.length < also.length) ({ keeps, also } = other)
  }
  const titles = (of: string[], most = of.length) =>
    of.length > most ? `“${of[0]}”等${of.length}类数据` : of.map((title) => `“${title}”`).join('、')
  const about = titles([...new Set(needs.map(({ by, of }) => (keeps ? by : of)))], 2)
  refuse(
    keeps
      ? `保留${about}时,还需保留${titles(also)},请一并取消勾选`
      : `清除${about}时,还需清除${titles(also)},请一并勾选`,
  )
}
const few = 6

/** What has to stay as well, or else to go as well, until nothing that stays needs anything that goes. */
function alsoTicked(book: Book, chosen: BookData[], keeps: boolean, needs: Need[]): string[] {
  const also = new Set<string>()
  while (needs.length) {
    const before = also.size
    for (const { by, of } of needs) also.add(keeps ? of : by)
    if (also.size === before) break
    const isAlso = (data: BookData) => also.has(bookData[data].title)
    const all = Object.keys(bookData) as BookData[]
    choose(
      book,
      all.filter((data) =>
        keeps ? chosen.includes(data) && !isAlso(data) : chosen.includes(data) || isAlso(data),
      ),
    )
    needs = needsOf(book)
  }
  return [...also]
}

function refuseSealed(book: Book): void {
  const held = sql(
    book.db,
    `select seals.fields from records each
       left join records whole on whole.id = each.owner_id and each.kind in (select value from json_each(@parts))
       join records seals on ${isHeld}
     where each.id in (${going}) and each.deleted = 0 and each.kind in (select value from json_each(@sealed)) limit 1`,
  ).pluck()
  const fields = held.get({
    sealed: namesOf((kind) => kind.sealed),
    parts: namesOf((kind) => kind.belongsTo),
  }) as string
  if (!fields) return
  const { type, date, project_name } = JSON.parse(fields)
  const what = type === sealTypes.date ? `${date}之前的账单` : `项目“${project_name}”的账单`
  refuse(`${what}已封账,请先在“我的-封账-封账记录”中撤销`)
}

interface Need {
  by: string
  of: string
}

/** Which data that stays needs which that goes: what belongs to its records, what they name, and whose balances they have moved. */
function needsOf(book: Book): Need[] {
  const { db, id } = book
  const found = new Map<string, Need>()
  const sort = sql(db, 'select kind, type from records where id = ?')
  const titled = (record: number) => titleOf(sort.get(record) as Sort)
  const note = (record: number, named: number) => {
    const need = { by: titled(record), of: titled(named) }
    found.set(`${need.by} ${need.of}`, need)
  }
  const moved = sql(
    db,
    `select record, item, party from effects where book = ? and record not in (${going})
       and (item in (${going}) or party in (${going})) group by item, party`,
  ).all(id) as { record: number; item: number; party: number }[]
  const isGoing = sql(db, 'select 1 from going where id = ?')
  const owner = sql(
    db,
    `select abs(owner_id) from records where id = ? and abs(owner_id) in (${going})`,
  ).pluck()
  /** What belongs to another record goes because of that one: people have chosen it, and know it by its name. */
  const chosenFor = (one: number): number => {
    const above = owner.get(one) as number | undefined
    return above ? chosenFor(above) : one
  }
  // Parts are deleted by themselves, too.
  const owned = sql(
    db,
    `select max(owner.id) as record, max(each.id) as named
     from records each join records owner on owner.id = each.owner_id
     where each.id in (${going}) and each.owner_id > 0 and owner.id not in (${going})
       and each.kind not in (select value from json_each(?))
     group by owner.kind, owner.type, each.kind, each.type`,
  ).all(namesOf((kind) => kind.belongsTo)) as { record: number; named: number }[]
  for (const { record, named } of owned) note(record, chosenFor(named))
  for (const { record, item, party } of moved)
    for (const named of [item, party]) if (isGoing.get(named)) note(record, chosenFor(named))
  for (const [record, named] of neededBy(book, going)) note(record, chosenFor(named))
  // Some have used up what others have brought, such as an advance.
  const shared = sql(
    db,
    `select ledger, item, party from effects where book = @id and record in (${going})
     intersect select ledger, item, party from effects where book = @id and record not in (${going})`,
  ).all({ id }) as Pick<Effect, 'ledger' | 'item' | 'party'>[]
  const movers = (which: string) =>
    sql(
      db,
      `select min(record) from effects join records on records.id = record
       where effects.book = @id and ledger = @ledger and item = @item and party = @party and record ${which}
       group by records.kind, type`,
    ).pluck()
  const users = movers(`not in (${going}) and min(effects.amount, quantity) < 0`)
  const sources = movers(`in (${going}) and max(effects.amount, quantity) > 0`)
  for (const place of shared as Required<Effect>[])
    if (needs({ book, ...place }, going))
      for (const record of users.all({ id, ...place }) as number[])
        for (const named of sources.all({ id, ...place }) as number[]) note(record, chosenFor(named))
  return [...found.values()]
}

const filesIn = (db: Db, book: number, where = '') => {
  const texts = sql(db, `select fields from records where book = ? and fields like '%/files/%' ${where}`)
  return namedIn(texts.pluck().all(book) as string[])
}
const namedIn = (texts: string[]) => [
  ...new Set(texts.flatMap((text) => text.match(/\/files\/\w+(\.\w+)?/g) ?? [])),
]

function unnamed(db: Db, files: string[]): string[] {
  if (!files.length) return []
  const texts = sql(db, "select fields from records where fields like '%/files/%'").pluck().all() as string[]
  const left = new Set(namedIn(texts))
  return files.filter((path) => !left.has(path))
}
