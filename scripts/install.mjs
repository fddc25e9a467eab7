// Installs the packages when some are missing, or built for another version of Node. Uses nothing but Node itself.
import { spawnSync } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import './node.mjs'

process.chdir(fileURLToPath(new URL('..', import.meta.url)))

/** Runs a command in the open; ends this process with its code when it fails. */
export function run(...command) {
  const { status } = spawnSync(command.join(' '), { stdio: 'inherit', shell: true })
  if (status !== 0) process.exit(status ?? 1)
}

const packagesIn = (lock) => (existsSync(lock) ? JSON.parse(readFileSync(lock, 'utf8')).packages : {})

/** By their versions: times change with every copy of this folder. What is optional belongs to other systems. */
function areThere() {
  const installed = packagesIn('node_modules/.package-lock.json')
  return Object.entries(packagesIn('package-lock.json')).every(
    ([path, { version, optional }]) =>
      !path || (installed[path] ? installed[path].version === version : optional),
  )
}

/** Whether what is compiled runs here. It is tried in a process of its own, which it may take along. */
function fitThisNode() {
  const open = "new (require('better-sqlite3'))(':memory:')"
  return spawnSync(process.execPath, ['-e', open], { stdio: 'ignore' }).status === 0
}

// The app is built here, also where NODE_ENV or npm's settings leave out what only developers need.
if (!areThere() || !fitThisNode()) run('npm', 'ci', '--include=dev', '--no-fund', '--no-audit')
// Nobody waits at a start for what the app can do without.
if (!existsSync('node_modules/sharp'))
  console.log('\n  Lists load whole photos here. `npm install` brings what makes small ones.')
