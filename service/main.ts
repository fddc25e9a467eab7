import { once } from 'node:events'
import { existsSync, writeSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { serve } from '@hono/node-server'
import type { Hono } from 'hono'
import { type Db, continueCostUpdates, sessions } from './core'
import { explainOpenError, openDatabaseFile } from './core/databaseFile'
import { guardDatabaseFile } from './core/walGuard'
import { fillBooks, signIn } from './sampleData'
import { replaceDefaultPasswords } from './sampleData/defaultPasswords'
import { runDailyJobs } from './due'
import { parseHostNames } from './requestGuard'
import { clock, createServer, isTimeZone } from './server'

for (const file of ['.env.local', '.env']) if (existsSync(file)) process.loadEnvFile(file)
// On Windows, `set DATA=D:\books.db && npm start` adds a space to the value.
for (const [name, value = ''] of Object.entries(process.env))
  if (value !== value.trim() && !name.startsWith('VITE_')) process.env[name] = value.trim()
const {
  PORT = '8400',
  DATA = 'data/books.db',
  DIST,
  TODAY,
  HOSTS = '',
  SERVICE_HOST,
  TZ,
  VITE_APP_PASSWORD,
} = process.env
const file = DATA === ':memory:' ? DATA : resolve(DATA)

function exitWithError(message: string): never {
  console.error(`\n  ${message}\n`)
  process.exit(1)
}

// The service listens before it opens the database. If another instance already uses the port, this one ends without having
// touched the file. Requests that arrive early wait, because opening the database blocks the process.
let server: Hono
const port = await listen()
try {
  startService()
} catch (error) {
  const message = explainOpenError(error, file)
  if (!message) throw error
  exitWithError(message)
}

async function listen(): Promise<number> {
  try {
    const fetch = (...args: Parameters<Hono['fetch']>) => server.fetch(...args)
    // `readBody` limits the time for a request's body, so only the headers need a timeout here.
    const serverOptions = { requestTimeout: 0, headersTimeout: 60_000 }
    const listener = serve({ fetch, hostname: '127.0.0.1', port: Number(PORT), serverOptions })
    await once(listener, 'listening')
    return (listener.address() as { port: number }).port
  } catch (error) {
    const isInUse = (error as { code?: string }).code === 'EADDRINUSE'
    return exitWithError(
      `Port ${PORT} ${isInUse ? 'is already in use' : "can't be used"}. Set PORT to another number.`,
    )
  }
}

function startService() {
  const allowedHosts = readAllowedHosts()
  if (TZ && !isTimeZone(TZ))
    exitWithError(
      `TZ contains ${TZ}, which is no time zone, or another one than it seems. Use a full name, such as Asia/Shanghai.`,
    )
  let isNew = false
  const db = openDatabaseFile(file, (empty) => {
    fillBooks(empty, clock(TODAY).now)
    isNew = true
  })
  const close =
    file === ':memory:' ? () => db.close() : guardDatabaseFile(db, exitWithoutClosing, { path: file })
  // Closing the terminal sends SIGHUP, also on Windows. Ctrl+Break sends SIGBREAK there.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGBREAK'] as const)
    process.on(signal, () => {
      close()
      process.exit()
    })

  // The service continues if its output can't be written: the terminal may be closed after `npm start & disown`, or the disk
  // of the log full.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

  const runScheduledJobs = () => runDailyJobs({ ...clock(TODAY), db, log: console.error })
  if (!SERVICE_HOST) {
    runScheduledJobs()
    setInterval(runScheduledJobs, 60_000)
    updateCostsInSteps(db)
  }
  server = createServer(db, {
    today: TODAY,
    appPassword: VITE_APP_PASSWORD,
    files: file === ':memory:' ? undefined : join(dirname(file), 'files'),
    upstreamHost: SERVICE_HOST,
    allowedHosts,
    dist: DIST,
  })

  const lines = SERVICE_HOST
    ? [`Requests to the services are forwarded to ${SERVICE_HOST}.`]
    : describeSignIn(db, allowedHosts)
  if (isNew && !SERVICE_HOST && file !== ':memory:')
    lines.push(
      '',
      `Created a new database with an example company: ${file}`,
      'If you have data already, stop the service. Then copy your data folder here, or set DATA to your database file.',
    )
  console.log(['', `http://127.0.0.1:${port}`, '', ...lines, ''].join('\n  '))
}

/** Looks for unfinished cost updates every second, and runs their steps with pauses, in which requests are answered. */
function updateCostsInSteps(db: Db): void {
  let pauseMs = 1000
  const startedAt = Date.now()
  try {
    // Steps that change nothing are short, and so are the pauses after them. Else frequent purchases would start the update of a
    // product that was sold very often again and again, before it has reached the oldest records.
    if (continueCostUpdates(db, clock(TODAY).now)) pauseMs = Math.min(50, Date.now() - startedAt)
  } catch (error) {
    console.error("Prices have changed, but the costs that follow from them can't be updated now:", error)
    pauseMs = 60_000
  }
  setTimeout(updateCostsInSteps, pauseMs, db)
}

/** Ends the process at once. Closing the database would write to the file that has replaced it. */
function exitWithoutClosing(): never {
  try {
    writeSync(
      2,
      `\n  ${file} was replaced or moved, or its disk was disconnected, while the service was running. The service has stopped and left the file unchanged. Start it again.\n\n`,
    )
  } finally {
    process.kill(process.pid, 'SIGKILL')
  }
  throw new Error('ended')
}

function readAllowedHosts(): string[] {
  try {
    return parseHostNames(HOSTS)
  } catch (error) {
    return exitWithError(
      `HOSTS contains ${(error as { input?: string }).input}, which isn't a host name. Correct it, such as books.example.com.`,
    )
  }
}

/**
 * Returns the lines that tell how to sign in. If other devices can reach the service, accounts that still have the default
 * password get new ones first.
 */
function describeSignIn(db: Db, allowedHosts: string[]): string[] {
  const changed = allowedHosts.length ? replaceDefaultPasswords(db) : []
  if (changed.length)
    return [
      `Other devices can reach the service as ${allowedHosts.join(', ')}. So these accounts have new passwords.`,
      "Write them down, they aren't shown again:",
      ...changed.map(({ name, password }) => `${name}  ${password}`),
    ]
  const { administrator, clerk, second } = signIn
  const accounts: [typeof clerk, string][] = [
    [administrator, 'Sign in as'],
    [clerk, 'With fewer rights, sign in as'],
    [second, 'In a second company, sign in as'],
  ]
  return accounts
    .filter(([{ name, password }]) => {
      const person = sessions.personByName(db, name, '')
      return person && sessions.verifyPassword(db, person.user.id, sessions.digest(password))
    })
    .map(([{ name, password }, label]) => `${label} ${name} with the password ${password}.`)
}
