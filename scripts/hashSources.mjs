import { createHash } from 'node:crypto'
import { existsSync, readFileSync, readdirSync, statSync } from 'node:fs'

const appSources = [
  'src',
  'public',
  'index.html',
  'package-lock.json',
  'vite.config.ts',
  '.env',
  '.env.local',
]

/**
 * Returns a hash of files and folders, by default of everything from which the app is built. Times of files change when the
 * folder is copied, and so may its path.
 */
export function hashSources(sources = appSources) {
  const hash = createHash('md5')
  const add = (path, name = '') => {
    if (!existsSync(path)) return
    if (!statSync(path).isDirectory()) hash.update(name).update(readFileSync(path))
    else for (const each of readdirSync(path).toSorted()) add(`${path}/${each}`, `${name}/${each}`)
  }
  for (const source of sources) add(source)
  return hash.digest('hex')
}
