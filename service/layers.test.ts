import { readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { requireLedger } from './core/declarations'
import { listSourceFiles } from './featureModules'

const here = fileURLToPath(new URL('.', import.meta.url))

/** Returns the relative imports of a file, as paths in the service's folder, such as 'records/money/bills'. */
const importsOf = (path: string) =>
  [...readFileSync(join(here, path), 'utf8').matchAll(/from '(\.[^']+)'/g)].map(([, to]) =>
    relative(here, join(here, dirname(path), to!)),
  )

/** Which other folders in records/ each folder may import. */
const allowedImports: Record<string, string[]> = {
  masterData: [],
  office: ['masterData'],
  money: ['masterData'],
  goods: ['masterData'],
  deals: ['masterData', 'money', 'goods'],
  production: ['masterData', 'money', 'goods', 'deals'],
  members: ['masterData', 'money', 'goods', 'deals'],
  costs: ['masterData', 'money', 'goods', 'deals', 'production'],
}

test('records are built in layers, and features import records, but not each other', () => {
  const forbidden: string[] = []
  for (const name of listSourceFiles('records')) {
    const [layer = ''] = name.split('/')
    for (const to of importsOf(`records/${name}`)) {
      const [folder, other = ''] = to.split('/')
      if (
        folder === 'features' ||
        (folder === 'records' && other !== layer && !allowedImports[layer]?.includes(other))
      )
        forbidden.push(`records/${name} imports ${to}`)
    }
  }
  for (const name of listSourceFiles('features')) {
    const [feature] = name.split('/')
    // The company loads all features. A feature that imports more than types from it creates a cycle of awaited modules, and
    // the service doesn't start.
    if (
      /^import \{[^}]*\} from '\.\.\/\.\.\/sampleData'/m.test(
        readFileSync(join(here, 'features', name), 'utf8'),
      )
    )
      forbidden.push(`features/${name} imports the sample data`)
    if (name.endsWith('demo.ts')) continue
    for (const to of importsOf(`features/${name}`)) {
      const [folder, other] = to.split('/')
      if (folder === 'features' && other !== feature) forbidden.push(`features/${name} imports ${to}`)
    }
  }
  expect(forbidden).toEqual([])
})

test('SQL queries use only ledgers that exist', () => {
  const code = (['records', 'features'] as const).flatMap((folder) =>
    listSourceFiles(folder).map((name) => readFileSync(join(here, folder, name), 'utf8')),
  )
  const used = code.flatMap((text) =>
    [...text.matchAll(/\bledger (?:=|in \() ?'([\w.]+)'/g)].map(([, name]) => name),
  )
  expect(used.length).toBeGreaterThan(5)
  for (const name of used) expect(() => requireLedger(name!)).not.toThrow()
})
