import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { serve } from '@hono/node-server'
import type { Db } from './books'
import { NoBooks, openFile } from './books/identity'
import { fillBooks, signIn } from './company'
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

const server = createServer(db, {
  today: TODAY,
  appPassword: VITE_APP_PASSWORD,
  files: DATA === ':memory:' ? undefined : join(dirname(DATA), 'files'),
  host: SERVICE_HOST,
  hosts: HOSTS.split(/[\s,]+/).filter(Boolean),
  dist: DIST,
})
const listening = serve({ fetch: server.fetch, hostname: '127.0.0.1', port: Number(PORT) }, ({ port }) => {
  console.log(`\n  http://127.0.0.1:${port}\n`)
  if (SERVICE_HOST) return console.log(`  The services of ${SERVICE_HOST} answer.\n`)
  const { administrator, clerk, second } = signIn
  console.log(`  Sign in as ${administrator.name} with the password ${administrator.password}`)
  console.log(`  or, with fewer rights, as ${clerk.name} with ${clerk.password}.`)
  console.log(`  A second company answers to ${second.name} with ${second.password}.\n`)
})

listening.on('error', (error: NodeJS.ErrnoException) => {
  console.error(error.code === 'EADDRINUSE' ? `Port ${PORT} is taken. Name another in PORT.` : error)
  process.exit(1)
})

for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.on(signal, () => {
    db.close()
    process.exit()
  })
