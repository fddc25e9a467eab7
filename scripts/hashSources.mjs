import { createHash } from 'node:crypto'
import { existsSync, readFileSync, readdirSync, statSync } from 'node:fs'

const sources = ['src', 'public', 'index.html', 'package-lock.json', 'vite.config.ts', '.env', '.env.local']

/** Returns a hash of everything from which the app is built. Times of files change when the folder is copied. */
export function hashSources() {
  const hash = createHash('md5')
  const add = (path) => {
    if (!existsSync(path)) return
    if (statSync(path).isDirectory()) for (const name of readdirSync(path).toSorted()) add(`${path}/${name}`)
    else hash.update(path).update(readFileSync(path))
  }
  sources.forEach(add)
  return hash.digest('hex')
}
