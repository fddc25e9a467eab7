// Writes down the names of all pages and of the services' actions, so that a wrong one doesn't compile. Two pages of one
// name end it with an error.
import { existsSync, readFileSync, readdirSync, writeFileSync } from 'node:fs'
import { join, sep } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const pages = join(root, 'src/pages')
const rooms = join(root, 'service/rooms')

/** The folders in a room that hold a component of their own name. */
function pagesByName() {
  const found = new Map()
  for (const room of readdirSync(pages, { withFileTypes: true }).filter((entry) => entry.isDirectory()))
    for (const page of readdirSync(join(pages, room.name)))
      if (existsSync(join(pages, room.name, page, `${page}.vue`)))
        found.set(page, [...(found.get(page) ?? []), room.name])
  return found
}

function pageNames() {
  const pages = pagesByName()
  const twice = [...pages].filter(([, rooms]) => rooms.length > 1)
  if (twice.length)
    throw new Error(
      twice.map(([page, rooms]) => `Two pages are called ${page}: in ${rooms.join(' and ')}`).join('\n'),
    )
  const names = [...pages.keys()].toSorted()
  return `declare module '@/shell/pages' {
  interface Pages {
${names.map((page) => `    ${page}: true\n`).join('')}  }
}
export {}
`
}

/** What the rooms of the service export: among it their actions, whose types tell what each replies. */
function actions() {
  const files = readdirSync(rooms, { recursive: true, encoding: 'utf8' })
    .map((name) => name.replaceAll(sep, '/'))
    .filter((name) => name.endsWith('.ts') && !name.includes('.test'))
    .filter((name) => /^export const \w+Service\b/m.test(readFileSync(join(rooms, name), 'utf8')))
    .toSorted()
  return `export type Rooms = ${files
    .map((name) => `\n  & typeof import('../../service/rooms/${name.replace(/\.ts$/, '')}')`)
    .join('')}
`
}

function write(path, text) {
  const target = join(root, path)
  const whole = `// Written by scripts/names.mjs whenever the app is checked, tested or built.\n${text}`
  if (!existsSync(target) || readFileSync(target, 'utf8') !== whole) writeFileSync(target, whole)
}

export function writeNames() {
  write('src/pages/names.d.ts', pageNames())
  write('src/common/rooms.d.ts', actions())
}

if (process.argv[1] === fileURLToPath(import.meta.url)) writeNames()
