import { expect, test } from 'vitest'
import type { Action, Context } from './actions'
import { createContextForUser } from './context'
import { type RequestFields, type Right, type Shape, kinds, refuse, transact } from './core'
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

/**
 * Returns the right that a request needs, such as 'asset_list.add', or the action's `access` if it needs none. If one of several
 * rights is enough, returns all of them, separated by '|'.
 */
function findRequiredRight(action: Action, request: RequestFields, context: Context): string {
  let required: string = action.access
  const lacking: Right[] = []
  const hasRight = (right: Right) => {
    lacking.push(right)
    return false
  }
  const requireRight = (right: Right) => {
    required = [right, ...lacking].join('|')
    refuse('暂无该权限')
  }
  try {
    transact(context.db, () => action(request, { ...context, hasRight, requireRight }))
  } catch {
    // Actions that need no right refuse most of these requests for other reasons.
  }
  return required
}

/** Explains the lines of the file. */
const header = `# Who may call each action:
# - public: everybody
# - signedIn: all users. The action may still check the right to a record or a category.
# - administrator: administrators
# - a right: users who have it
# Different requests may need different rights, such as to add and to edit. With a|b, one of them is enough.

`

// If this test fails, run `npx vitest run service/actions.test.ts -u`, and check each changed line of the file.
test('actions need the listed rights', async () => {
  const { db, book, addUser } = openCompany()
  const base = { db, today: '2026-03-15', now: '2026-03-15 12:00:00', log: () => {} }
  const context = createContextForUser(addUser().id, book, base)
  // Requests to add and to change a record, with the same code in all other fields.
  const requests = ['0', '1'].flatMap((id) =>
    ['', '1', '2'].map((code) => {
      const get = (_: object, field: string) => (/id$/i.test(field) ? id : code)
      return new Proxy<RequestFields>({}, { get })
    }),
  )
  const lines = [...actions].map(([name, action]) => {
    const rights = requests.map((request) => findRequiredRight(action, request, context))
    return `${name}: ${[...new Set(rights)].join(' ')}\n`
  })
  await expect(header + lines.toSorted().join('')).toMatchFileSnapshot('requiredRights.txt')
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
