import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { checkDeclarations } from './core/declarations'

// Loads all modules of the service: the kinds of record in records/, and the actions, scheduled jobs and demo data of the
// features in features/. A new file needs no registration.

const serviceFolder = fileURLToPath(new URL('./', import.meta.url))

/** Returns the paths of the source files in a folder of the service, such as 'bills/bills.ts'. Tests are left out. */
export const listSourceFiles = (folder: 'records' | 'features') =>
  readdirSync(`${serviceFolder}${folder}`, { recursive: true, encoding: 'utf8' })
    .map((name) => name.replaceAll('\\', '/'))
    .filter((name) => name.endsWith('.ts') && !name.includes('.test'))
    .toSorted()

for (const name of listSourceFiles('records')) await import(/* @vite-ignore */ `./records/${name}`)

/** The exports of each module in features/, by its path, such as 'bills/bills.ts'. */
export const featureModules: Record<string, Record<string, unknown>> = {}
for (const name of listSourceFiles('features'))
  featureModules[name] = await import(/* @vite-ignore */ `./features/${name}`)

checkDeclarations()
