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

// SQLite writes changes to the write-ahead log first, `books.db-wal`, and moves them into the database file at a checkpoint.
// If the file is replaced by a backup after a crash, SQLite would apply the log of the old file to the new one and
// damage it. So each checkpoint gives the file a new signature. `books.db-sign` contains the signatures of the files to
// which the log belongs. The signature is SQLite's `application_id`, bytes 68 to 71 of the file: our mark, then two random
// bytes.

/** First half of the `application_id` of all our database files. */
export const booksMark = 0x42_4f

function readHeaderBytes(handle: number): Buffer {
  const header = Buffer.alloc(100)
  return header.subarray(0, readSync(handle, header, 0, 100, 0))
}
/** Returns whether a file is a database of this service. Databases of older versions have no mark, and count as others. */
export const hasBooksMark = (file: string) => signatureIn(readFileHeader(file)) >> 16 === booksMark
const signatureIn = (header: Buffer) => (header.length === 100 ? header.readInt32BE(68) : 0)

/**
 * Returns the first 100 bytes of a file, or fewer if the file is shorter. Throws an error if there is no such file. Never
 * call this function for a database that this process has open: SQLite would lose its locks on the file.
 */
export function readFileHeader(file: string): Buffer {
  const handle = openSync(file, 'r')
  try {
    return readHeaderBytes(handle)
  } finally {
    closeSync(handle)
  }
}

const walSize = (file: string) => statSync(`${file}-wal`, { throwIfNoEntry: false })?.size ?? 0

/**
 * Returns whether the write-ahead log beside a database file belongs to another file.
 * - If there is a log but no database file, returns true.
 * - If there is no log, returns false, and deletes the log's signature file.
 */
export function hasForeignWal(file: string): boolean {
  if (!walSize(file)) {
    rmSync(`${file}-sign`, { force: true }) // without a log it has no meaning
    return false
  }
  // Older versions wrote no signatures: then the log is taken to belong to the file.
  const signatures = existsSync(`${file}-sign`) && readFileSync(`${file}-sign`, 'utf8')
  return (
    !existsSync(file) ||
    (!!signatures && !signatures.split(' ').includes(`${signatureIn(readFileHeader(file))}`))
  )
}

const checkInterval = 5000
const checksPerHour = 3_600_000 / checkInterval

/**
 * Watches the file of an open database, and returns a function that closes the database. `path` is the file's name in the
 * settings, which may be a link.
 * - If the file is replaced, moved or disconnected, calls `onReplaced`. This function has to end the process, but must not
 *   close the database.
 * - If the write-ahead log exceeds `maxWalSize` bytes, or after an hour without changes, moves the log into the file. This is
 *   rare, because a backup of the folder is damaged if it is made at the same moment.
 */
export function guardDatabaseFile(
  db: Db,
  onReplaced: () => never,
  { maxWalSize = 64_000_000, path = db.name } = {},
): () => void {
  // The handle stays open until the end: on POSIX systems, closing any handle of a file releases SQLite's locks on it.
  const handle = openSync(db.name, 'r')
  const readSignature = () => signatureIn(readHeaderBytes(handle))
  // Always by path: some versions of Node.js report another device for a handle on Windows.
  const stat = () => statSync(path, { throwIfNoEntry: false })
  const { dev, ino } = stat()!
  const writeSignatures = (...signatures: number[]) =>
    writeFileSync(`${db.name}-sign`, signatures.join(' '), { flush: true })
  let lastSignature = readSignature()
  /** Size of the write-ahead log at the last check, and for how many checks it has been the same. */
  let [lastWalSize, unchangedChecks] = [0, 0]

  function checkpoint() {
    const next = booksMark * 2 ** 16 + randomInt(2 ** 16)
    // The process may end at any moment. Until the checkpoint is complete, the log belongs to either signature.
    writeSignatures(readSignature(), next)
    db.pragma(`application_id = ${next}`)
    const timeout = db.pragma('busy_timeout', { simple: true })
    db.pragma('busy_timeout = 0') // if another process is reading, the next check tries again
    try {
      db.pragma('wal_checkpoint(truncate)')
    } finally {
      db.pragma(`busy_timeout = ${timeout}`)
    }
    lastSignature = readSignature()
    if (lastSignature === next) writeSignatures(next)
  }
  function check() {
    let isSameFile = true
    try {
      // A disk that was disconnected and connected again gets a new device number, and the open handle has become useless.
      isSameFile = (stat()?.dev ?? dev) === dev
      const signature = readSignature()
      const expected = db.pragma('application_id', { simple: true })
      // `expected` differs from `lastSignature` if another process that serves the same file has made a checkpoint.
      const hasKnownSignature = signature === lastSignature || signature === expected
      isSameFile &&= hasKnownSignature && stat()?.ino === ino
      lastSignature = signature

      const size = walSize(db.name)
      unchangedChecks = size === lastWalSize ? unchangedChecks + 1 : 0
      lastWalSize = size
      const isIncomplete = signature !== expected // the last checkpoint didn't finish
      const hasOldChanges = size > 0 && unchangedChecks >= checksPerHour
      if (isSameFile && (isIncomplete || size > maxWalSize || hasOldChanges)) checkpoint()
    } catch {
      // For example a full disk, or a network drive that is unreachable for a moment. The next check tries again.
    }
    if (!isSameFile) onReplaced()
  }

  db.pragma('wal_autocheckpoint = 0')
  checkpoint()
  const timer = setInterval(check, checkInterval)
  return () => {
    clearInterval(timer)
    check()
    db.close()
    closeSync(handle)
    if (existsSync(`${db.name}-wal`)) return // another process has the database open
    try {
      rmSync(`${db.name}-sign`, { force: true })
    } catch {
      // The next start deletes it.
    }
  }
}
