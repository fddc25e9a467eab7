import type { BaseContext, Context } from './actions'
import { Book, Refusal, transact, type Db, type Shape, type StoredRecord } from './core'
import { sql } from './core/database'
import { createContextForUser } from './context'
import { featureModules } from './featureModules'

/**
 * Something that a feature does with a record on a certain day, such as entering a planned bill. A module in `features/`
 * exports it as `scheduledJob`; `runDailyJobs` runs it.
 */
export interface ScheduledJob<S extends Shape = any> {
  /** Returns the records of a book that are due by `today`, the earliest first. */
  findDue: (book: Book, today: string) => StoredRecord<S>[]
  /**
   * Handles a due record, in a transaction and on behalf of the user who created it. Has to change the record so that it is
   * no longer due. Can't be async.
   */
  run: (record: StoredRecord<S>, context: Context) => { then?: never } | void
  /** Called with the reason when `run` was refused. The record stays due until the jobs run next. */
  onRefused: (record: StoredRecord<S>, context: Context, reason: string) => void
}

const jobs = Object.values(featureModules).flatMap(({ scheduledJob }) =>
  scheduledJob ? [scheduledJob as ScheduledJob] : [],
)

/** For each database the last day whose jobs are done; while some of them have failed, the minute of the last attempt. */
const lastRun = new WeakMap<Db, string>()

/**
 * Runs the scheduled jobs of all account books once a day. Call it at each request and each minute: if the jobs have already
 * run today, it does nothing.
 */
export function runDailyJobs(context: BaseContext): void {
  const { db, today, now } = context
  const minute = now.slice(0, 16)
  if ([today, minute].includes(lastRun.get(db)!)) return
  lastRun.set(db, minute)
  let isDone = true
  const books = db.prepare("select id from records where kind = 'accountBook' and deleted = 0").pluck().all()
  for (const id of books as number[]) {
    const book = new Book(db, id, { user: { id: 0, name: '' }, now })
    for (const job of jobs)
      for (const record of job.findDue(book, today)) isDone = runJob(job, record, book, context) && isDone
  }
  if (isDone) lastRun.set(db, today)
}

/** Returns false if the job has to run again soon. An error is logged, and doesn't stop the other jobs. */
function runJob(job: ScheduledJob, record: StoredRecord<any>, book: Book, base: BaseContext): boolean {
  const { db, log } = base
  const { id, revision } = record
  const isUnchanged = () => !!sql(db, 'select 1 from records where id = ? and revision = ?').get(id, revision)
  /** Skips a record that has changed since it was found: another process that serves the same file may have handled it. */
  const runAsCreator = (step: (context: Context) => void) =>
    transact(db, () => {
      if (!isUnchanged()) return false
      step(createContextForUser(record.user_id, book, base))
      return true
    })
  try {
    try {
      return runAsCreator((context) => job.run(record, context))
    } catch (error) {
      const isRefusal = error instanceof Refusal
      if (!isRefusal)
        log(`The scheduled job for record ${id} failed: ${error instanceof Error ? error.stack : error}`)
      runAsCreator((context) => job.onRefused(record, context, isRefusal ? error.message : '服务异常'))
      return isRefusal
    }
  } catch (error) {
    log(`The failure of the scheduled job for record ${id} couldn't be saved: ${error}`)
    return false
  }
}
