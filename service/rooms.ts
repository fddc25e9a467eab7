import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

// Whose actions, kinds and demonstration the service has: every file of every folder in rooms/, found by itself.

const folder = fileURLToPath(new URL('./rooms/', import.meta.url))

/** The code of the rooms, without their tests. */
export const roomFiles = readdirSync(folder, { recursive: true, encoding: 'utf8' })
  .filter((name) => name.endsWith('.ts') && !name.includes('.test'))
  .toSorted()

/** What each of them exports, by its path, such as 'bills/kinds.ts'. */
export const rooms: Record<string, Record<string, unknown>> = {}
for (const name of roomFiles) rooms[name] = await import(`./rooms/${name}`)
