import { type AskOptions, type Fields, type Reply, ask } from '@/common/serviceClient'
import { confirm, toast } from '@/shell/messages'
import type { Page } from '@/shell/pages'

// Nobody overwrites what he hasn't seen. A service may count the changes of its records, as their field `revision`.
// What a page changes then says on which revision, and is refused when the record has gone on since.

interface Shown {
  id: string
  revision: unknown
  load: () => unknown
}
const shown = new WeakMap<Page, Shown[]>()
const others = (page: Page, id: string) => (shown.get(page) ?? []).filter((record) => record.id !== id)

/** The records that a request names. */
const namedIn = (fields: Fields) =>
  Object.entries(fields).flatMap(([name, value]) => (/id$/i.test(name) && value ? [String(value)] : []))

/** Notes which revision of a record the page shows, which it has `asked` for with these fields. */
export function noteRevision(
  page: Page,
  asked: Fields,
  { revision }: { revision?: unknown },
  load: () => unknown,
) {
  const [id] = namedIn(asked)
  if (id && revision !== undefined) shown.set(page, [...others(page, id), { id, revision, load }])
}

/** Asks for a change, as `ask` does, on the record as the page shows it. After a success that has to be loaded anew. */
export async function askChange(
  page: Page,
  address: string,
  action: string,
  fields: Fields,
  options: AskOptions,
): Promise<Reply | null> {
  const named = namedIn(fields)
  const record = shown.get(page)?.find(({ id }) => named.includes(id))
  if (!record) return ask(address, action, fields, options)
  const { refused = 'toast' } = options
  const reply = await ask(
    address,
    action,
    { ...fields, revision: record.revision },
    {
      ...options,
      refused(refusal) {
        if (refusal.revision !== undefined) void offerReload(refusal, record)
        else if (typeof refused === 'function') refused(refusal)
        else if (refused === 'toast') toast(refusal.ReturnMessage)
      },
    },
  )
  if (reply) shown.set(page, others(page, record.id))
  return reply
}

/** What the user has typed stays until he gives it up. */
async function offerReload({ ReturnMessage }: Reply, { load }: Shown) {
  const text = '重新加载会显示最新内容,本页未保存的修改将被替换。'
  if (await confirm(text, { title: ReturnMessage, yes: '重新加载', no: '留在本页' })) load()
}
