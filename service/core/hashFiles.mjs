import { createHash } from 'node:crypto'
import { existsSync, readFileSync, readdirSync, statSync } from 'node:fs'

/** Returns a hash of files and folders. Times of files change when the folder is copied, and so may its path. */
export function hashFiles(sources) {
  const hash = createHash('md5')
  const add = (path, name = '') => {
    if (!existsSync(path)) return
    if (!statSync(path).isDirectory()) hash.update(name).update(readFileSync(path))
    else for (const each of readdirSync(path).toSorted()) add(`${path}/${each}`, `${name}/${each}`)
  }
  for (const source of sources) add(source)
  return hash.digest('hex')
}
