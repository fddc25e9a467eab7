import { randomBytes } from 'node:crypto'
import { closeSync, existsSync, fstatSync, openSync, readFileSync, readSync, statSync } from 'node:fs'
import type { Db } from './database'

// What was saved last lies beside a file of books, in its `-wal`, until it is brought in. Whoever puts a copy in the place
// of the file leaves that there, and it would be mixed into the copy. So the two know each other by a sign: each time that
// all has been brought in, what comes next begins with a new one, and names the one that stands in the file by then.

const none = '0'.repeat(16)
const [headSize, frameHead] = [32, 24]
const much = 4_000_000

/** The sign on a page, and the one before it: the page holds nothing else, so that no text of a record passes for one. */
function signsOn(page: Buffer): string[] | undefined {
  const [rows, begin] = [page.readUInt16BE(3), page.readUInt16BE(5)]
  // Other tools that have written the file anew may keep up to 255 bytes at the end of each page for themselves.
  if (rows !== 1 || begin < page.length - 50 - 255) return
  return /^.{5}sign:(\w{16}):(\w{16})/s.exec(page.toString('latin1', begin))?.slice(1)
}

function signIn(handle: number, page: number): string {
  const head = Buffer.alloc(100)
  readSync(handle, head, 0, 100, 0)
  const size = head.readUInt16BE(16)
  const pageSize = size === 1 ? 65536 : size // as SQLite writes it
  if (pageSize < 512) return none
  const found = Buffer.alloc(pageSize)
  readSync(handle, found, 0, pageSize, (page - 1) * pageSize)
  return signsOn(found)?.[0] ?? none
}

/** The pages that were saved since all was last brought in; behind them may lie older ones. */
function savedPages(saves: Buffer): { number: number; page: Buffer }[] {
  const pages: { number: number; page: Buffer }[] = []
  if (saves.length < headSize) return pages
  const pageSize = saves.readUInt32BE(8)
  for (let at = headSize; at + frameHead + pageSize <= saves.length; at += frameHead + pageSize) {
    if (!saves.subarray(at + 8, at + 16).equals(saves.subarray(16, 24))) break
    const page = saves.subarray(at + frameHead, at + frameHead + pageSize)
    pages.push({ number: saves.readUInt32BE(at), page })
  }
  return pages
}

/**
 * What other books have left beside a file, or beside the place for one. Saves without a sign count as the file's own: an
 * older service has left them, or one that had only begun.
 */
export function restBeside(file: string): 'nothing' | 'no saves' | 'saves' {
  // This is read first: a service that runs may bring them in meanwhile.
  const pages = existsSync(`${file}-wal`) ? savedPages(readFileSync(`${file}-wal`)) : []
  const place = pages.find(({ page }) => signsOn(page))?.number
  if (existsSync(file)) {
    if (!place) return 'nothing'
    const handle = openSync(file, 'r')
    const sign = signIn(handle, place)
    closeSync(handle)
    if (pages.some(({ number, page }) => number === place && signsOn(page)?.includes(sign))) return 'nothing'
  }
  return pages.some(({ number }) => number !== place) ? 'saves' : 'no saves'
}

/**
 * Brings in what is saved, once nobody has saved for a minute or there is much of it, and gives what closes the books. Not
 * sooner: a backup that copies the folder meanwhile would find half of it in the file, and the rest gone. A file that
 * somebody has replaced or taken away is left alone: `replaced` ends the service as it is.
 */
export function bringInSaves(db: Db, replaced: () => never): () => void {
  db.pragma('wal_autocheckpoint = 0')
  db.pragma('journal_size_limit = 0')
  db.exec(`create table if not exists last_saves (one integer primary key, sign text not null);
    insert or ignore into last_saves values (1, 'sign:${none}:${none}')`)
  const placeNow = db.prepare("select rootpage from sqlite_schema where name = 'last_saves'").pluck()
  const read = db.prepare('select sign from last_saves').pluck()
  const write = db.prepare('update last_saves set sign = ? where sign = ?')
  /** It grows with every save until all is brought in, and with nothing else: reading changes tables of its own. */
  const saved = () => statSync(`${db.name}-wal`, { throwIfNoEntry: false })?.size ?? 0
  // It stays open: closing it would take the locks from the books.
  const handle = openSync(db.name, 'r')
  let place = Number(placeNow.get())
  let [done, last, quiet] = [0, 0, 0]

  const isOurs = () => {
    const { ino } = statSync(db.name, { throwIfNoEntry: false }) ?? {}
    if (ino !== fstatSync(handle).ino) return false
    const signs = String(read.get())
    // Another program may have compacted the books: the sign is elsewhere then, once that has been brought in.
    const found = [place, Number(placeNow.get())].find((each) => signs.includes(signIn(handle, each)))
    place = found ?? place
    return found !== undefined
  }
  function bringIn() {
    const sign = String(read.get())
    const [{ busy, log, checkpointed }] = db.pragma('wal_checkpoint') as [Record<string, number>]
    if (busy || log !== checkpointed) return // another process needs them where they are
    write.run(`sign:${randomBytes(8).toString('hex')}:${sign.slice(5, 21)}`, sign)
    done = saved()
  }
  const look = () => {
    let ours: boolean
    try {
      ours = isOurs()
    } catch {
      return // Such as a network drive that is away for a moment: the next look tells.
    }
    if (!ours) replaced()
    const now = saved()
    if (now === done) return
    quiet = now === last ? quiet + 1 : 0
    last = now
    if (quiet < 12 && now < much) return
    try {
      bringIn()
    } catch {
      // Such as a full disk: what is saved is safe where it is, and the next look tries again.
    }
  }

  // Twice: the file itself has a new sign then, which no copy has that was made while it was closed.
  bringIn()
  bringIn()
  const timer = setInterval(look, 5000)
  return () => {
    clearInterval(timer)
    if (!isOurs()) replaced()
    db.close()
  }
}
