// Installs the packages if some are missing or outdated, or don't run on this version of Node.js. Must not import any
// package.
import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, readFileSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import './checkNodeVersion.mjs'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

/** Runs a script with this version of Node.js, and shows its output. Returns whether it has succeeded. */
export const run = (...args) => spawnSync(process.execPath, args, { stdio: 'inherit' }).status === 0

export const updateHint = 'Run `npm ci` and `npm run build` as the owner of this folder, and start again.'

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

const remove = (path) => rmSync(path, { recursive: true, force: true })
function removeContent(folder) {
  if (existsSync(folder)) for (const name of readdirSync(folder)) remove(`${folder}/${name}`)
}

/** Replaces the folder `to` by `from`. In containers, a folder may be a mount point or part of the image: then it's copied. */
function replaceFolder(to, from) {
  removeContent(to)
  try {
    remove(to)
    renameSync(from, to)
  } catch (error) {
    if (error.code === 'EPERM') throw error // On Windows, a running service still uses these packages.
    cpSync(from, to, { recursive: true, verbatimSymlinks: true })
  }
}

/** Installs the packages, and returns whether that has succeeded. If not, the old ones are still there. */
function installPackages() {
  const [packages, oldPackages] = ['node_modules', 'node_modules.old']
  try {
    // npm writes this file last. Without it, an installation was interrupted, and the old packages are still put aside.
    const lastFile = `${packages}/.package-lock.json`
    if (existsSync(lastFile)) replaceFolder(oldPackages, packages)
    remove(lastFile)
    removeContent(packages)
  } catch {
    return false // this user may not change the folder
  }
  const isInstalled = spawnSync('npm ci', { stdio: 'inherit', shell: true }).status === 0
  if (!isInstalled && existsSync(oldPackages)) replaceFolder(packages, oldPackages)
  remove(oldPackages)
  return isInstalled
}

if ((!arePackagesInstalled() || !doesDatabaseModuleRun()) && !installPackages()) {
  console.error(`\n  Packages are missing or outdated. ${updateHint}`)
  if (!doesDatabaseModuleRun()) process.exit(1)
}
// `sharp` is optional, so a start doesn't wait for its download.
if (!existsSync('node_modules/sharp'))
  console.log(
    '\n  Lists load photos in full size. Run `npm install` to add the package that creates thumbnails.',
  )
