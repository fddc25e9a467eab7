// Installs the packages when they are missing or older than the lock file. Uses nothing but Node itself.
import { spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'

process.chdir(new URL('..', import.meta.url).pathname)

/** Runs a command in the open; ends this process with its code when it fails. */
export function run(command, ...args) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' })
  if (status !== 0) process.exit(status ?? 1)
}

const installed = 'node_modules/.package-lock.json'
const time = (path) => (existsSync(path) ? statSync(path).mtimeMs : 0)
if (time(installed) < time('package-lock.json')) run('npm', 'ci', '--no-fund', '--no-audit')
