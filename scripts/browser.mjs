import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome']

/** A browser of this machine: the one that CHROMIUM names, or the first on the PATH. */
export function findBrowser() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(existsSync)
}

/** Finds a browser or installs one: the test runner's own, else the system's package. */
export function needBrowser() {
  if (findBrowser()) return
  console.log('No browser found: installing one for the tests.')
  const quiet = { stdio: ['ignore', 'ignore', 'inherit'] }
  const sudo = process.getuid?.() === 0 ? [] : ['sudo']
  const attempts = [
    [...sudo, 'apt-get', 'update'],
    [...sudo, 'apt-get', 'install', '-y', '--no-install-recommends', 'chromium', 'fonts-noto-cjk'],
  ]
  if (existsSync('/usr/bin/apt-get'))
    for (const [command, ...args] of attempts) spawnSync(command, args, quiet)
  if (findBrowser()) return
  const { status } = spawnSync('npx playwright install chromium', { stdio: 'inherit', shell: true })
  if (status !== 0) {
    console.error('No browser could be installed. Name one in CHROMIUM and try again.')
    process.exit(1)
  }
}
