import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { serve } from '@hono/node-server'
import { type Db, sessions } from './books'
import { NoBooks, openFile } from './books/identity'
import { fillBooks, signIn } from './company'
import { giveOwnPasswords } from './company/ownPasswords'
import { keepDay } from './due'
import { clock, createServer } from './server'

for (const file of ['.env.local', '.env']) if (existsSync(file)) process.loadEnvFile(file)
const {
  PORT = '8400',
  DATA = 'data/books.db',
  DIST,
  TODAY,
  HOSTS = '',
  SERVICE_HOST,
  VITE_APP_PASSWORD,
} = process.env

let db: Db
try {
  db = openFile(DATA, (empty) => fillBooks(empty, clock(TODAY).today))
} catch (error) {
  if (!(error instanceof NoBooks)) throw error
  console.error(`\n  ${error.message}\n`)
  process.exit(1)
}

// What comes due is done on its day, also when nobody asks anything.
const look = () => keepDay({ ...clock(TODAY), db, log: console.error })
if (!SERVICE_HOST) {
  look()
  setInterval(look, 60_000)
}

const hosts = HOSTS.split(/[\s,]+/).filter(Boolean)

const server = createServer(db, {
  today: TODAY,
  appPassword: VITE_APP_PASSWORD,
  files: DATA === ':memory:' ? undefined : join(dirname(DATA), 'files'),
  host: SERVICE_HOST,
  hosts,
  dist: DIST,
})
const listening = serve({ fetch: server.fetch, hostname: '127.0.0.1', port: Number(PORT) }, ({ port }) => {
  console.log(`\n  http://127.0.0.1:${port}\n`)
  console.log(SERVICE_HOST ? `  The services of ${SERVICE_HOST} answer.` : waysIn().join('\n'), '\n')
})

/** How to sign in. Where others than this machine reach the service, nobody does with a password that everybody knows. */
function waysIn() {
  const given = hosts.length ? giveOwnPasswords(db) : []
  if (given.length)
    return [
      `  ${hosts.join(', ')} may lead others here. These accounts have new passwords, shown this once:`,
      ...given.map(({ name, password }) => `  ${name}  ${password}`),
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
    .map(([{ name, password }, way]) => `  ${way} ${name} with the password ${password}.`)
}

listening.on('error', (error: NodeJS.ErrnoException) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${PORT} is taken. Name another in PORT.` : error)
  process.exit(1)
})

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.on(signal, () => {
    db.close()
    process.exit()
  })
