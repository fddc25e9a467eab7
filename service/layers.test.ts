import { readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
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
    if (name.endsWith('demo.ts')) continue
    for (const to of importsOf(`rooms/${name}`)) {
      const [folder, other] = to.split('/')
      if (folder === 'rooms' && other !== room) wrong.push(`rooms/${name} imports ${to}`)
    }
  }
  expect(wrong).toEqual([])
})
