import { readFileSync, readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { approvalTargets } from '../src/common/approvalTargets'
import { kinds } from './books'
import { actions } from './server'

// Names by which the app and its service know the same, where no type holds the two together.

test('whatever the app asks for by name is there', () => {
  const there = new Set([...actions.keys()].map((key) => key.split('.')[1]))
  const src = new URL('../src/', import.meta.url)
  const asked = readdirSync(src, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.(ts|vue)$/.test(file) && !file.includes('.test'))
    .flatMap((file) => [...readFileSync(new URL(file, src), 'utf8').matchAll(/'([A-Z][a-z]+[A-Z]\w+)'/g)])
    .map(([, name]) => name!)
    .filter((name) =>
      /^(Get|Save|Delete|Apply|Revoke|Audit(?!\w*List$)|Select|Reset|Merge|Move)[A-Z]/.test(name),
    )
  expect(asked.length).toBeGreaterThan(300)
  expect([...new Set(asked)].filter((name) => !there.has(name))).toEqual([])
})

test('whatever waits for approval can be opened from the approval centre', () => {
  const codes = [...kinds.values()].flatMap(({ title, approval, revocation }) =>
    title ? [approval, revocation].filter(Boolean) : [],
  )
  expect(codes.filter((code) => !(code in approvalTargets))).toEqual([])
})
