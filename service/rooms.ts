import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { checkNames } from './books/names'

// What the service is made of: the kinds of record of every file in records/, and the actions and demonstration of
// every file in rooms/. All of them are found by themselves.

const here = fileURLToPath(new URL('.', import.meta.url))

/** The code in a folder, without its tests: paths such as 'bills/bills.ts'. */
export const codeIn = (folder: 'records' | 'rooms') =>
  readdirSync(`${here}${folder}`, { recursive: true, encoding: 'utf8' })
    .map((name) => name.replaceAll('\\', '/'))
    .filter((name) => name.endsWith('.ts') && !name.includes('.test'))
    .toSorted()

for (const name of codeIn('records')) await import(/* @vite-ignore */ `./records/${name}`)

/** What each file of the rooms exports, by its path. */
export const rooms: Record<string, Record<string, unknown>> = {}
for (const name of codeIn('rooms')) rooms[name] = await import(/* @vite-ignore */ `./rooms/${name}`)

checkNames()
