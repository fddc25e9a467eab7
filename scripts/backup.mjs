// `npm run backup -- FOLDER` copies the database and the uploaded files to a new folder, also while the service runs.
import { randomInt } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, renameSync, rmSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import Database from 'better-sqlite3'

function exitWithError(message) {
  console.error(`\n  ${message}\n`)
  process.exit(1)
}

for (const file of ['.env.local', '.env']) if (existsSync(file)) process.loadEnvFile(file)
const file = resolve((process.env.DATA ?? 'data/books.db').trim())
const [name] = process.argv.slice(2)
if (!name) exitWithError('Name a new folder for the backup: npm run backup -- FOLDER')
const folder = resolve(name)
if (existsSync(folder)) exitWithError(`${folder} exists already. Choose another name.`)
if (!existsSync(file))
  exitWithError(`Can't find ${file}. Set DATA as for the service, and use an account that may read the file.`)

const incomplete = `${folder}.incomplete`
try {
  rmSync(incomplete, { recursive: true, force: true })
  mkdirSync(incomplete, { recursive: true, mode: 0o700 })
  await copyDatabase(join(incomplete, basename(file)))
  // After the database, so that the files of all copied records exist. Failed uploads may disappear meanwhile.
  const options = { recursive: true, dereference: true, filter: (path) => existsSync(path) }
  cpSync(join(dirname(file), 'files'), join(incomplete, 'files'), options)
  renameSync(incomplete, folder)
  console.log(`Copied ${file} and the uploaded files to ${folder}.`)
} catch (error) {
  rmSync(incomplete, { recursive: true, force: true })
  exitWithError(`There is no backup, because copying ${file} has failed: ${error.message}`)
}

async function copyDatabase(target) {
  const source = new Database(file, { readonly: true })
  // In one step: if a user saves between two steps, the copy begins again.
  await source.backup(target, { progress: () => Infinity })
  source.close()
  const copy = new Database(target)
  const isIntact = copy.pragma('quick_check(1)', { simple: true }) === 'ok'
  // Another signature (see service/core/walGuard.ts) keeps the service from adding later changes to a restored copy.
  const signature = copy.pragma('application_id', { simple: true })
  copy.pragma(`application_id = ${signature ^ randomInt(1, 2 ** 16)}`)
  copy.close()
  if (!isIntact) throw new Error('the database is damaged')
}
