// Writes down the names of all pages, so that a wrong one doesn't compile. Two pages of one name end it with an error.
import { existsSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('../src/pages', import.meta.url))
const target = join(root, 'names.d.ts')

/** The folders in a room that hold a component of their own name. */
function pagesByName() {
  const found = new Map()
  for (const room of readdirSync(root, { withFileTypes: true }).filter((entry) => entry.isDirectory()))
    for (const page of readdirSync(join(root, room.name)))
      if (existsSync(join(root, room.name, page, `${page}.vue`)))
        found.set(page, [...(found.get(page) ?? []), room.name])
  return found
}

export function writePageNames() {
  const pages = pagesByName()
  const twice = [...pages].filter(([, rooms]) => rooms.length > 1)
  if (twice.length)
    throw new Error(
      twice.map(([page, rooms]) => `Two pages are called ${page}: in ${rooms.join(' and ')}`).join('\n'),
    )
  const text = `// Written by scripts/pageNames.mjs whenever the app is checked, tested or built.
declare module '@/shell/pages' {
  interface Pages {
${[...pages.keys()]
  .toSorted()
  .map((page) => `    ${page}: true\n`)
  .join('')}  }
}
export {}
`
  if (!existsSync(target) || readFileSync(target, 'utf8') !== text) writeFileSync(target, text)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) writePageNames()
