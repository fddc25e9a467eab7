import { randomInt } from 'node:crypto'
import {
  closeSync,
  existsSync,
  openSync,
  readFileSync,
  readSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import type { Db } from './database'

// What was saved last lies beside a file of books, in its `-wal`, until it is brought in. Whoever puts a copy in the place of
// the file after a crash leaves that there, and it would be mixed into the copy. So each time that all is brought in, the file
// gets a new sign, in its head behind the mark of books, and it is noted beside the file, too.

/** Stands in the head of each file of books, so that it is known without being opened. */
export const mark = 0x42_4f

function readHead(handle: number): Buffer {
  const head = Buffer.alloc(100)
  return head.subarray(0, readSync(handle, head, 0, 100, 0))
}
const signIn = (head: Buffer) => (head.length === 100 ? head.readInt32BE(68) : 0)

/** The first bytes of a file that isn't open, as far as it has them. */
export function headOf(file: string): Buffer {
  const handle = openSync(file, 'r')
  try {
    return readHead(handle)
  } finally {
    closeSync(handle)
  }
}

const savesOf = (file: string) => statSync(`${file}-wal`, { throwIfNoEntry: false })?.size ?? 0

/** Whether there are saves beside a file, or beside the place for one, that belong to other books. */
export function hasOthersSaves(file: string): boolean {
  if (!savesOf(file)) {
    rmSync(`${file}-sign`, { force: true }) // it tells of saves alone
    return false
  }
  // An older service has noted nothing.
  const signs = existsSync(`${file}-sign`) && readFileSync(`${file}-sign`, 'utf8')
  return !existsSync(file) || (!!signs && !signs.split(' ').includes(`${signIn(headOf(file))}`))
}

/** In looks, one of which is taken every five seconds. */
const anHour = 720

/**
 * Looks after the file of open books, and gives what closes it. One that somebody has replaced or taken away is left alone:
 * `replaced` ends the service as it is. Saves are brought in once there are so many bytes of them, or nobody has saved for
 * an hour: a backup that copies the folder just then is damaged, and one that copies the file alone at night lacks nothing.
 */
export function tend(db: Db, replaced: () => never, much = 64_000_000, named = db.name): () => void {
  const handle = openSync(db.name, 'r') // it stays open: closing it would take the locks from the books
  const found = () => signIn(readHead(handle))
  const place = () => statSync(named, { throwIfNoEntry: false })
  const { dev, ino } = place()! // by its name, as later: by a handle some versions of Node tell another disk on Windows
  const note = (...signs: number[]) => writeFileSync(`${db.name}-sign`, signs.join(' '), { flush: true })
  let last = found()
  /** How much there was to bring in at the last look, and for how many of them. */
  let [size, quiet] = [0, 0]

  function bringIn() {
    const next = mark * 2 ** 16 + randomInt(2 ** 16)
    note(found(), next)
    db.pragma(`application_id = ${next}`)
    const patience = db.pragma('busy_timeout', { simple: true })
    db.pragma('busy_timeout = 0') // where another process reads, the next time will do
    try {
      db.pragma('wal_checkpoint(truncate)')
    } finally {
      db.pragma(`busy_timeout = ${patience}`)
    }
    last = found()
    if (last === next) note(next)
  }
  function look() {
    let stays = true
    try {
      // A disk that was away and is back holds the file anew: what is open leads nowhere any more.
      stays = (place()?.dev ?? dev) === dev
      const sign = found()
      const due = db.pragma('application_id', { simple: true })
      // Another process that serves the same books may have signed them.
      stays &&= (sign === last || sign === due) && place()?.ino === ino
      last = sign
      const saved = savesOf(db.name)
      quiet = saved === size ? quiet + 1 : 0
      size = saved
      if (stays && (sign !== due || saved > much || (saved && quiet >= anHour))) bringIn()
    } catch {
      // Such as a network drive that is away for a moment, or a full disk: the next look tells.
    }
    if (!stays) replaced()
  }

  db.pragma('wal_autocheckpoint = 0')
  bringIn()
  const timer = setInterval(look, 5000)
  return () => {
    clearInterval(timer)
    look()
    db.close()
    closeSync(handle)
    if (existsSync(`${db.name}-wal`)) return // others have it open
    try {
      rmSync(`${db.name}-sign`, { force: true })
    } catch {
      // The next start removes it.
    }
  }
}
