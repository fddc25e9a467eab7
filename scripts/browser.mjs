import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

// The headless shell comes first: it has no window to draw, and needs less time.
const names = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'chrome',
]

/** Returns the path of an installed browser: the one in the variable CHROMIUM, or the first on the PATH. */
export function findBrowser() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM
  const folders = (process.env.PATH ?? '').split(delimiter)
  return names.flatMap((name) => folders.map((folder) => join(folder, name))).find(existsSync)
}

/** Installs a browser if there is none: the system's package, or else the one of Playwright. */
export function ensureBrowser() {
  if (findBrowser()) return
  console.log('No browser found. Installing one for the tests.')
  const quiet = { stdio: ['ignore', 'ignore', 'inherit'] }
  const sudo = process.getuid?.() === 0 ? '' : 'sudo '
  const apt = (args) => spawnSync(`${sudo}apt-get ${args}`, { ...quiet, shell: true })
  if (existsSync('/usr/bin/apt-get')) {
    apt('update')
    // Some systems lack the first package.
    for (const browser of ['chromium-headless-shell', 'chromium'])
      if (!findBrowser()) apt(`install -y --no-install-recommends ${browser} fonts-noto-cjk`)
  }
  if (findBrowser()) return
  const install = ['node_modules/@playwright/test/cli.js', 'install', 'chromium']
  const { status } = spawnSync(process.execPath, install, { stdio: 'inherit' })
  if (status !== 0) {
    console.error("Couldn't install a browser. Install Chromium yourself, and set CHROMIUM to its path.")
    process.exit(1)
  }
}
