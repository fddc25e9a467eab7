// Installs the packages if some are missing or outdated, or don't run on this version of Node.js. Must not import any
// package.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import './checkNodeVersion.mjs'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

/** Runs a command and shows its output. Ends this process if the command fails. */
export function run(...command) {
  const { status } = spawnSync(command.join(' '), { stdio: 'inherit', shell: true })
  if (status !== 0) process.exit(status ?? 1)
}

const readPackages = (lockFile) =>
  existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, 'utf8')).packages : {}

/**
 * Compares the installed versions with the lock file. Times of files say nothing, since they change when the folder is
 * copied. Optional packages may be missing: most are for other operating systems.
 */
function arePackagesInstalled() {
  const installed = readPackages('node_modules/.package-lock.json')
  return Object.entries(readPackages('package-lock.json')).every(
    ([path, { version, optional }]) =>
      !path || (installed[path] ? installed[path].version === version : optional),
  )
}

/** Tries the compiled SQLite module in a separate process, because one for another version of Node.js may crash it. */
function doesDatabaseModuleRun() {
  const open = "new (require('better-sqlite3'))(':memory:')"
  return spawnSync(process.execPath, ['-e', open], { stdio: 'ignore' }).status === 0
}

// The build needs the development packages, also if NODE_ENV or npm's settings exclude them.
if (!arePackagesInstalled() || !doesDatabaseModuleRun())
  run('npm', 'ci', '--include=dev', '--no-fund', '--no-audit')
// `sharp` is optional, so a start doesn't wait for its download.
if (!existsSync('node_modules/sharp'))
  console.log(
    '\n  Lists load photos in full size. Run `npm install` to add the package that creates thumbnails.',
  )
