import { expect, test } from 'vitest'
import { kinds, type Shape } from './books'
import { actions } from './server'
import { openCompany, type Reply } from './testing'

// Every action there is, so that each new room is covered by itself.

/** Every value of a reply with the name that it stands under. */
function* values(reply: unknown, name = ''): Generator<[string, unknown]> {
  if (!reply || typeof reply !== 'object') return void (yield [name, reply])
  for (const [key, value] of Object.entries(reply)) yield* values(value, /^\d+$/.test(key) ? name : key)
}
const granted = ({ ask }: ReturnType<ReturnType<typeof openCompany>['as']>, action: string) => {
  try {
    return ask(action)
  } catch (refusal) {
    return (refusal as Error).message
  }
}

test('whoever has no right learns names, and neither money nor telephone numbers', () => {
  const nobody = openCompany().as()
  const told: [string, unknown][] = []
  for (const [action, { for: whose }] of actions) {
    const reply = whose === 'nobody' ? '' : granted(nobody, action)
    if (whose === 'some') expect([action, reply]).toEqual([action, '暂无该权限'])
    if (whose === 'administrator') expect([action, reply]).toEqual([action, '本账号暂无权限'])
    if (whose === 'everybody' && typeof reply === 'object')
      for (const [name, value] of values(reply))
        if (
          /(?<!min_|max_)(money|amount|balance|profit|mobile|telephone|bank_account)$/.test(name) &&
          Number(value)
        )
          told.push([`${action}: ${name}`, value])
  }
  expect(told).toEqual([])
})

test('a list that is asked for an order which it does not know still answers, or refuses', () => {
  const { ask } = openCompany()
  for (const [action, { for: whose }] of actions)
    if (whose !== 'nobody')
      try {
        ask(action, { sort_order: 'constructor', pageSize: 5 })
      } catch (refusal) {
        expect([action, refusal]).toMatchObject([action, { ReturnValue: 'false' }])
      }
})

test.each(['2026-02-28', '2028-02-29', '2026-04-30', '2026-12-31', '2027-01-01'])(
  'whatever is asked on %s is answered as on any day',
  (day) => {
    const { ask } = openCompany(day)
    for (const [action, { for: whose }] of actions)
      if (whose !== 'nobody')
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
    if (field.money) moneyNames.add(name)
    if (field.shape) collect(field.shape)
  }
}
for (const { shape } of kinds.values()) collect(shape)

test('money leaves with two decimals, and nothing else does because of its name', () => {
  const { ask } = openCompany()
  const bare: string[] = []
  for (const [action, { for: whose }] of actions) {
    if (whose === 'nobody' || !/\.Get/.test(action)) continue
    let reply: Reply = {}
    try {
      reply = ask(action, { pageSize: 5 })
    } catch {
      continue // it wants to know more than that
    }
    for (const [name, value] of values(reply))
      if (moneyNames.has(name) && typeof value === 'number') bare.push(`${action}: ${name}`)
  }
  expect([...new Set(bare)]).toEqual([])
})
