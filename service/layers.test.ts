import { readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { inLedger } from './books/names'
import { codeIn } from './rooms'

const here = fileURLToPath(new URL('.', import.meta.url))

/** The files that a file of the service imports, as paths such as 'records/money/bills'. */
const importsOf = (path: string) =>
  [...readFileSync(join(here, path), 'utf8').matchAll(/from '(\.[^']+)'/g)].map(([, to]) =>
    relative(here, join(here, dirname(path), to!)),
  )

/** On which of its neighbours each folder of records/ builds. */
const below: Record<string, string[]> = {
  basics: [],
  office: ['basics'],
  money: ['basics'],
  goods: ['basics'],
  deals: ['basics', 'money', 'goods'],
  making: ['basics', 'money', 'goods', 'deals'],
  members: ['basics', 'money', 'goods', 'deals'],
}

test('what the company keeps is built in layers, and rooms know it, not each other', () => {
  const wrong: string[] = []
  for (const name of codeIn('records')) {
    const [layer = ''] = name.split('/')
    for (const to of importsOf(`records/${name}`)) {
      const [folder, other = ''] = to.split('/')
      if (folder === 'rooms' || (folder === 'records' && other !== layer && !below[layer]?.includes(other)))
        wrong.push(`records/${name} imports ${to}`)
    }
  }
  for (const name of codeIn('rooms')) {
    const [room] = name.split('/')
    // The company is made of the rooms: one that needs more of it than types waits for itself, and ends every start.
    if (/^import \{[^}]*\} from '\.\.\/\.\.\/company'/m.test(readFileSync(join(here, 'rooms', name), 'utf8')))
      wrong.push(`rooms/${name} imports the company`)
    if (name.endsWith('demo.ts')) continue
    for (const to of importsOf(`rooms/${name}`)) {
      const [folder, other] = to.split('/')
      if (folder === 'rooms' && other !== room) wrong.push(`rooms/${name} imports ${to}`)
    }
  }
  expect(wrong).toEqual([])
})

test('questions name ledgers that are there: any other holds nothing, ever', () => {
  const code = (['records', 'rooms'] as const).flatMap((folder) =>
    codeIn(folder).map((name) => readFileSync(join(here, folder, name), 'utf8')),
  )
  const named = code.flatMap((text) =>
    [...text.matchAll(/\bledger (?:=|in \() ?'([\w.]+)'/g)].map(([, name]) => name),
  )
  expect(named.length).toBeGreaterThan(5)
  for (const name of named) expect(() => inLedger(name!)).not.toThrow()
})
