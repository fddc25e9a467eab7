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

// What was saved last lies beside a file of books, in its `-wal`, until SQLite brings it in. Whoever puts a copy in the place
// of the file after a crash leaves that there, and it would be mixed into the copy. So each start gives the file a new sign,
// in its head behind the mark of books, and notes it beside the file, too.

/** Stands in the head of each file of books, so that it is known without being opened. */
export const mark = 0x42_4f

/** The first bytes of a file, as far as it has them. */
export function headOf(file: string): Buffer {
  const head = Buffer.alloc(100)
  const handle = openSync(file, 'r')
  try {
    return head.subarray(0, readSync(handle, head, 0, 100, 0))
  } finally {
    closeSync(handle)
  }
}
const signIn = (file: string) => `${headOf(file).readInt32BE(68)}`

/** Whether a file is the one that it was when it was opened last. One that an older service has left tells nothing. */
export function isSame(file: string): boolean {
  const known = existsSync(`${file}-sign`) && readFileSync(`${file}-sign`, 'utf8')
  return existsSync(file) && (!known || known.split(' ').includes(signIn(file)))
}

export const hasSaves = (file: string) => (statSync(`${file}-wal`, { throwIfNoEntry: false })?.size ?? 0) > 0

/** Gives an open file a new sign. Where another process reads it, the former one stands in its head for a while. */
export function sign(db: Db): void {
  const next = mark * 2 ** 16 + randomInt(2 ** 16)
  const note = (signs: string) => writeFileSync(`${db.name}-sign`, signs)
  note(`${signIn(db.name)} ${next}`)
  db.pragma(`application_id = ${next}`)
  db.pragma('wal_checkpoint(truncate)')
  if (signIn(db.name) === `${next}`) note(`${next}`)
}

/** Closes a file: all is in it then, and needs no sign beside it. */
export function close(db: Db): void {
  db.close()
  rmSync(`${db.name}-sign`, { force: true })
}
