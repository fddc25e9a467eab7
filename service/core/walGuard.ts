import { randomInt } from 'node:crypto'
import { closeSync, openSync, readSync, statSync } from 'node:fs'
import type { Db } from './database'

// SQLite writes changes to the write-ahead log first, `books.db-wal`, and moves them into the database file at a checkpoint.
// A log can't be used with an older or newer state of its file. Such a pair arises if the file is replaced by a backup after a
// crash, or if the folder is copied during a checkpoint. So each checkpoint gives the file a new signature, and the next log
// begins with it. The signature is SQLite's `application_id`, bytes 68 to 71 of the first page: our mark, then two random
// bytes from the header of the log that was moved into the file. So the file shows which log it contains, whatever the clock
// says.

/** First half of the `application_id` of all our database files. */
const booksMark = 0x42_4f
const toSignature = (randomBytes: number) => booksMark * 2 ** 16 + randomBytes

const headerSize = 100
function readHeaderBytes(handle: number, position = 0): Buffer {
  const header = Buffer.alloc(headerSize)
  return header.subarray(0, readSync(handle, header, 0, headerSize, position))
}
/** Returns whether a file has the mark of our databases. They get it when they are served for the first time. */
export const hasBooksMark = (file: string) => signatureIn(readFileHeader(file)) >> 16 === booksMark
const signatureIn = (header: Buffer) => (header.length === headerSize ? header.readInt32BE(68) : 0)

/**
 * Returns the first 100 bytes of a file, or fewer if the file is shorter. Throws an error if there is no such file. Never
 * call this function for a database that this process has open: SQLite would lose its locks on the file.
 */
function readFileHeader(file: string): Buffer {
  const handle = openSync(file, 'r')
  try {
    return readHeaderBytes(handle)
  } finally {
    closeSync(handle)
  }
}

const walSize = (file: string) => statSync(`${file}-wal`, { throwIfNoEntry: false })?.size ?? 0

/** Returns the signature of a file that contains the changes in this write-ahead log. */
const signatureAfterWal = (file: string) => toSignature(readFileHeader(`${file}-wal`).readUInt16BE(20))

/**
 * Returns the signatures in the write-ahead log of a file: that of the file, then that of the next checkpoint if it had begun.
 */
function readWalSignatures(file: string): number[] {
  const signatures: number[] = []
  const handle = openSync(`${file}-wal`, 'r')
  try {
    // After a header of 32 bytes, the log consists of pages, each with a header of 24 bytes.
    const header = readHeaderBytes(handle)
    const [pageSize, salt] = [header.readUInt32BE(8), header.readUInt32BE(16)]
    for (let position = 32; ; position += 24 + pageSize) {
      const page = readHeaderBytes(handle, position)
      // Pages with another salt belong to another log, and SQLite ignores them.
      if (page.length < headerSize || page.readUInt32BE(8) !== salt) return signatures
      const pageNumber = page.readUInt32BE(0)
      if (pageNumber === 1) signatures.push(page.readInt32BE(24 + 68))
    }
  } finally {
    closeSync(handle)
  }
}

/**
 * Compares a database file with the write-ahead log beside it, and returns:
 * - 'current' if the log continues the file, or if there is no log
 * - 'newer' if the file already contains the changes in the log
 * - 'foreign' if the file lacks changes that were made before those in the log, or belongs to another log
 */
export function compareWithWal(file: string): 'current' | 'newer' | 'foreign' {
  // The file first: if another process makes a checkpoint meanwhile, the log must never look obsolete.
  const signature = signatureIn(readFileHeader(file))
  if (walSize(file) < headerSize) return 'current'
  const signatures = readWalSignatures(file)
  if (!signatures.length || signatures.includes(signature)) return 'current'
  return signature === signatureAfterWal(file) ? 'newer' : 'foreign'
}

const checkInterval = 5000
const checksPerHour = 3_600_000 / checkInterval

/**
 * Watches the file of an open database, and returns a function that closes the database. `path` is the file's name in the
 * settings, which may be a link.
 * - If the file is replaced, moved or disconnected, calls `onReplaced`. This function has to end the process, but must not
 *   close the database.
 * - If the write-ahead log exceeds `maxWalSize` bytes, or after an hour without changes, moves the log into the file. This is
 *   rare, because a copy of the folder is incomplete if it is made at the same moment.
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
  let lastSignature = readSignature()
  /** What `signatureAfterWal` returned at the last checkpoint. */
  let lastAfterWal = 0
  /** Size of the write-ahead log after the last checkpoint. */
  let emptyWalSize = 0
  /** Size of the write-ahead log at the last check, and for how many checks it has been the same. */
  let [lastWalSize, unchangedChecks] = [0, 0]

  const logSignature = (signature: number) => db.pragma(`application_id = ${signature}`)
  function checkpoint() {
    logSignature(lastSignature) // also creates the log if there is none
    const afterWal = signatureAfterWal(db.name)
    // While another process reads, a checkpoint may move only a part of the log. The next one then needs another signature.
    const isRepeated = afterWal === lastAfterWal || afterWal === lastSignature
    const next = isRepeated ? toSignature(randomInt(2 ** 16)) : afterWal
    lastAfterWal = afterWal
    logSignature(next)
    const timeout = db.pragma('busy_timeout', { simple: true })
    db.pragma('busy_timeout = 0') // if another process is reading, the next check tries again
    try {
      db.pragma('wal_checkpoint(truncate)')
    } finally {
      db.pragma(`busy_timeout = ${timeout}`)
    }
    lastSignature = readSignature()
    logSignature(next) // at the beginning of the next log
    emptyWalSize = walSize(db.name)
  }
  function check(isClosing = false) {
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
      const newSize = size - emptyWalSize
      const hasOldChanges = newSize > 0 && unchangedChecks >= checksPerHour
      const isDue = isClosing || isIncomplete || newSize > maxWalSize || hasOldChanges
      if (isSameFile && isDue) checkpoint()
    } catch {
      // For example a full disk, or a network drive that is unreachable for a moment. The next check tries again.
    }
    if (!isSameFile) onReplaced()
  }

  db.pragma('wal_autocheckpoint = 0')
  checkpoint()
  const timer = setInterval(() => check(), checkInterval)
  return () => {
    clearInterval(timer)
    check(true)
    db.close()
    closeSync(handle)
  }
}
