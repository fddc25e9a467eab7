import { type AskOptions, type Fields, type Reply, ask } from '@/common/serviceClient'
import { confirm, toast } from '@/shell/messages'
import type { Page } from '@/shell/pages'

// Nobody overwrites what he hasn't seen. A service may count the changes of its records, as their field `revision`.
// What a page changes then says on which revision, and is refused when the record has gone on since.

interface Shown {
  id: unknown
  revision: unknown
  load: () => unknown
}
const shown = new WeakMap<Page, Shown[]>()
const others = (page: Page, id: unknown) => (shown.get(page) ?? []).filter((record) => record.id !== id)

/** Notes which revision of a record the page shows. */
export function noteRevision(page: Page, info: object, load: () => unknown) {
  const { id, revision } = info as Partial<Shown>
  if (revision !== undefined) shown.set(page, [...others(page, id), { id, revision, load }])
}

/** The record on the page that a request is about: its fields name it. */
const namedIn = (fields: Fields, page: Page) =>
  shown
    .get(page)
    ?.find(({ id }) =>
      Object.entries(fields).some(([name, value]) => /id$/i.test(name) && String(value) === String(id)),
    )

/** Asks for a change, as `ask` does, on the record as the page shows it. After a success that has to be loaded anew. */
export async function askChange(
  page: Page,
  address: string,
  action: string,
  fields: Fields,
  options: AskOptions,
): Promise<Reply | null> {
  const record = namedIn(fields, page)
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
  const text = `${ReturnMessage}\n重新加载会显示最新内容,本页未保存的修改将被替换。`
  if (await confirm(text, { yes: '重新加载', no: '留在本页' })) load()
}
