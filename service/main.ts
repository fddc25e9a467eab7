import { once } from 'node:events'
import { existsSync, writeSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { serve } from '@hono/node-server'
import type { Hono } from 'hono'
import { type Db, sessions } from './books'
import { openFile, whyClosed } from './books/identity'
import { tend } from './books/sign'
import { fillBooks, signIn } from './company'
import { giveOwnPasswords } from './company/ownPasswords'
import { hostsIn } from './door'
import { keepDay } from './due'
import { clock, createServer } from './server'

for (const file of ['.env.local', '.env']) if (existsSync(file)) process.loadEnvFile(file)
// On Windows `set DATA=D:\books.db && npm start` leaves a space behind the value.
for (const [name, value = ''] of Object.entries(process.env))
  if (value !== value.trim() && !name.startsWith('VITE_')) process.env[name] = value.trim()
const {
  PORT = '8400',
  DATA = 'data/books.db',
  DIST,
  TODAY,
  HOSTS = '',
  SERVICE_HOST,
  VITE_APP_PASSWORD,
} = process.env
const file = DATA === ':memory:' ? DATA : resolve(DATA)

function end(why: string): never {
  console.error(`\n  ${why}\n`)
  process.exit(1)
}

// The port comes first: where it is taken, this start ends before it touches the books of the service that runs. What
// is asked from here on waits, as nothing else happens until the books are open.
let server: Hono
const port = await takePort()
try {
  openService()
} catch (error) {
  const why = whyClosed(error, file)
  if (!why) throw error
  end(why)
}

async function takePort(): Promise<number> {
  try {
    const fetch = (...asked: Parameters<Hono['fetch']>) => server.fetch(...asked)
    // How long a request may take follows from what still arrives: see form.ts. Its head comes at once.
    const serverOptions = { requestTimeout: 0, headersTimeout: 60_000 }
    const listening = serve({ fetch, hostname: '127.0.0.1', port: Number(PORT), serverOptions })
    await once(listening, 'listening')
    return (listening.address() as { port: number }).port
  } catch (error) {
    const taken = (error as { code?: string }).code === 'EADDRINUSE'
    return end(`Port ${PORT} ${taken ? 'is taken' : "can't be used"}. Name another in PORT.`)
  }
}

function openService() {
  const hosts = namedHosts()
  let isNew = false
  const db = openFile(file, (empty) => {
    fillBooks(empty, clock(TODAY).now)
    isNew = true
  })
  const close = file === ':memory:' ? () => db.close() : tend(db, leaveBooks, undefined, file)
  // A closed terminal sends SIGHUP, on Windows too, and Ctrl+Break there SIGBREAK.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGBREAK'] as const)
    process.on(signal, () => {
      close()
      process.exit()
    })

  // It goes on where what it prints gets nowhere: its terminal was closed after `npm start & disown`, or the log's disk is full.
  for (const printed of [process.stdout, process.stderr]) printed.on('error', () => {})

  // What comes due is done on its day, also when nobody asks anything.
  const look = () => keepDay({ ...clock(TODAY), db, log: console.error })
  if (!SERVICE_HOST) {
    look()
    setInterval(look, 60_000)
  }
  server = createServer(db, {
    today: TODAY,
    appPassword: VITE_APP_PASSWORD,
    files: file === ':memory:' ? undefined : join(dirname(file), 'files'),
    host: SERVICE_HOST,
    hosts,
    dist: DIST,
  })

  const told = SERVICE_HOST ? [`The services of ${SERVICE_HOST} answer.`] : waysIn(db, hosts)
  if (isNew && !SERVICE_HOST && file !== ':memory:')
    told.push(
      '',
      `There were no books here, so new ones with an example company were made: ${file}`,
      'If yours are elsewhere, stop the service, then copy their folder to this place or name their file in DATA.',
    )
  console.log(['', `http://127.0.0.1:${port}`, '', ...told, ''].join('\n  '))
}

/** Ends without closing the books, which would still write to the file that somebody has put in their place. */
function leaveBooks(): never {
  try {
    writeSync(
      2,
      `\n  ${file} was replaced or moved, or its disk was away, while the service ran. It was left as it is: start again.\n\n`,
    )
  } finally {
    process.kill(process.pid, 'SIGKILL')
  }
  throw new Error('ended')
}

function namedHosts(): string[] {
  try {
    return hostsIn(HOSTS)
  } catch (error) {
    return end(`HOSTS names ${(error as { input?: string }).input}, which is no name of a host.`)
  }
}

/** How to sign in. Where others than this machine reach the service, nobody does with a password that everybody knows. */
function waysIn(db: Db, hosts: string[]): string[] {
  const given = hosts.length ? giveOwnPasswords(db) : []
  if (given.length)
    return [
      `${hosts.join(', ')} may lead others here. These accounts have new passwords, shown this once:`,
      ...given.map(({ name, password }) => `${name}  ${password}`),
    ]
  const { administrator, clerk, second } = signIn
  const ways: [typeof clerk, string][] = [
    [administrator, 'Sign in as'],
    [clerk, 'With fewer rights, sign in as'],
    [second, 'In a second company, sign in as'],
  ]
  return ways
    .filter(([{ name, password }]) => {
      const person = sessions.personByName(db, name, '')
      return person && sessions.passwordFits(db, person.user.id, sessions.digest(password))
    })
    .map(([{ name, password }, way]) => `${way} ${name} with the password ${password}.`)
}
