import { readFileSync, readdirSync } from 'node:fs'
import { expect, test } from 'vitest'
import { approvalTargets } from '../src/common/approvalTargets'
import { kinds } from './core'
import { actions } from './server'

// Names that have to be the same in the app and the service, and that no type connects.

test('every action that the app calls exists', () => {
  const existing = new Set([...actions.keys()].map((key) => key.split('.')[1]))
  const src = new URL('../src/', import.meta.url)
  const called = readdirSync(src, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.(ts|vue)$/.test(file) && !/\.(test|d)\.ts$/.test(file))
    .flatMap((file) => [...readFileSync(new URL(file, src), 'utf8').matchAll(/'([A-Z][a-z]+[A-Z]\w+)'/g)])
    .map(([, name]) => name!)
    .filter((name) =>
      /^(Get|Save|Delete|Apply|Revoke|Audit(?!\w*List$)|Select|Reset|Merge|Move)[A-Z]/.test(name),
    )
  expect(called.length).toBeGreaterThan(300)
  expect([...new Set(called)].filter((name) => !existing.has(name))).toEqual([])
})

test('the approval centre can open every kind of record that needs approval', () => {
  const codes = [...kinds.values()].flatMap(({ title, approvalCode, revocationCode }) =>
    title ? [approvalCode, revocationCode].filter(Boolean) : [],
  )
  expect(codes.filter((code) => !(code in approvalTargets))).toEqual([])
})
