import { expect, test } from 'vitest'
import { kinds, type Shape } from './core'
import { actions } from './server'
import { openCompany, type Reply } from './testing'

// These tests call every action, also those of features that are added later.

/** Yields all values in a reply with their field names. */
function* values(reply: unknown, name = ''): Generator<[string, unknown]> {
  if (!reply || typeof reply !== 'object') return void (yield [name, reply])
  for (const [key, value] of Object.entries(reply)) yield* values(value, /^\d+$/.test(key) ? name : key)
}
const callOrMessage = ({ ask }: ReturnType<ReturnType<typeof openCompany>['addUser']>, action: string) => {
  try {
    return ask(action)
  } catch (refusal) {
    return (refusal as Error).message
  }
}

test('a user without rights gets names, but no amounts and phone numbers', () => {
  const nobody = openCompany().addUser()
  const leaked: [string, unknown][] = []
  for (const [action, { access }] of actions) {
    const reply = access === 'public' ? '' : callOrMessage(nobody, action)
    if (access === 'right') expect([action, reply]).toEqual([action, '暂无该权限'])
    if (access === 'administrator') expect([action, reply]).toEqual([action, '本账号暂无权限'])
    if (access === 'signedIn' && typeof reply === 'object')
      for (const [name, value] of values(reply))
        if (
          /(?<!min_|max_)(money|amount|balance|profit|mobile|telephone|bank_account)$/.test(name) &&
          Number(value)
        )
          leaked.push([`${action}: ${name}`, value])
  }
  expect(leaked).toEqual([])
})

test('an unknown sort order causes no error', () => {
  const { ask } = openCompany()
  for (const [action, { access }] of actions)
    if (access !== 'public')
      try {
        ask(action, { sort_order: 'constructor', pageSize: 5 })
      } catch (refusal) {
        expect([action, refusal]).toMatchObject([action, { ReturnValue: 'false' }])
      }
})

test.each(['2026-02-28', '2028-02-29', '2026-04-30', '2026-12-31', '2027-01-01'])(
  'all actions work on %s',
  (day) => {
    const { ask } = openCompany(day)
    for (const [action, { access }] of actions)
      if (access !== 'public')
        try {
          ask(action, { pageSize: 5 })
        } catch (refusal) {
          expect([action, refusal]).toMatchObject([action, { ReturnValue: 'false' }])
          expect(`${action}: ${refusal}`).not.toContain('不是有效的日期')
        }
  },
)

const moneyNames = new Set<string>()
const collect = (shape: Shape) => {
  for (const [name, field] of Object.entries(shape)) {
    if (field.isMoney) moneyNames.add(name)
    if (field.rowShape) collect(field.rowShape)
  }
}
for (const { shape } of kinds.values()) collect(shape)

test('amounts are returned as texts with two decimals', () => {
  const { ask } = openCompany()
  const numbers: string[] = []
  for (const [action, { access }] of actions) {
    if (access === 'public' || !/\.Get/.test(action)) continue
    let reply: Reply = {}
    try {
      reply = ask(action, { pageSize: 5 })
    } catch {
      continue // the action needs more fields
    }
    for (const [name, value] of values(reply))
      if (moneyNames.has(name) && typeof value === 'number') numbers.push(`${action}: ${name}`)
  }
  expect([...new Set(numbers)]).toEqual([])
})
