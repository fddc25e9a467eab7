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

/**
 * Those of the lock that are not here in their version: times change with every copy of this folder. What is optional belongs
 * to other systems, unless the app itself names it.
 */
function missing() {
  const installed = packagesIn('node_modules/.package-lock.json')
  const { '': app, ...locked } = packagesIn('package-lock.json')
  const wanted = Object.keys(app.optionalDependencies ?? {}).map((name) => `node_modules/${name}`)
  return Object.entries(locked).filter(([path, { version, optional }]) =>
    installed[path] ? installed[path].version !== version : !optional || wanted.includes(path),
  )
}

/** Whether what is compiled runs here. It is tried in a process of its own, which it may take along. */
function fitThisNode() {
  const open = "new (require('better-sqlite3'))(':memory:')"
  return spawnSync(process.execPath, ['-e', open], { stdio: 'ignore' }).status === 0
}

// The app is built here, also where NODE_ENV or npm's settings leave out what only developers need.
const options = ['--include=dev', '--no-fund', '--no-audit']
const lacking = missing()
if (lacking.some(([, { optional }]) => !optional) || !fitThisNode()) run('npm', 'ci', ...options)
// What is optional is waited for, but not long: without it all runs as well.
else if (lacking.length) {
  const soon = ['--no-save', '--fetch-retries=0', '--fetch-timeout=30000']
  spawnSync(['npm', 'install', ...soon, ...options].join(' '), { stdio: 'inherit', shell: true })
}
