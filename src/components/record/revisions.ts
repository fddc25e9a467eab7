import { type CallOptions, type Fields, type Reply, callService } from '@/common/serviceClient'
import { confirm, toast } from '@/shell/messages'
import { type Page, closePage, reloadPage, pageStack } from '@/shell/pages'

// Nobody overwrites what he hasn't seen. A service counts the changes of its records, as their field `revision`. What a
// page changes then tells which records it shows, each with its revision, and is refused when one has gone on since.

interface Seen {
  revision: unknown
  /** The page is about it: its changes tell it also where they don't name it, as those of settings. */
  own: boolean
  /** Shows the rows of a list anew; other pages begin again, with all that they have loaded. */
  load?: () => unknown
}
const seen = new WeakMap<Page, Map<string, Seen>>()

function note(page: Page, id: unknown, record: Seen) {
  if (!seen.has(page)) seen.set(page, new Map())
  if (id && record.revision !== undefined) seen.get(page)!.set(String(id), record)
}

/** Notes the record that a page is about, or its few records. It has asked for them with these fields. */
export function noteRecord(page: Page, asked: Fields, found: Record<string, any>) {
  const [, named] = Object.entries(asked).find(([name, value]) => /id$/i.test(name) && value) ?? []
  if (found.revision !== undefined)
    return note(page, named ?? found.id, { revision: found.revision, own: true })
  for (const { id, revision } of [found].flat()) note(page, id, { revision, own: true })
}

/** Notes the rows of a list, of which a page may change some. What it is about stays as it was shown before. */
export function noteRows(page: Page, rows: Record<string, any>[], load?: () => unknown) {
  for (const { id, revision } of rows)
    if (!seen.get(page)?.get(String(id))?.own) note(page, id, { revision, own: false, load })
}

/**
 * Notes a record as the page below has shown it, for one that changes it without loading it. Whoever is refused goes back to
 * that page, which begins anew.
 */
export function noteFromBelow(page: Page, id: unknown, revision: unknown) {
  const load = () => {
    const below = pageStack[pageStack.indexOf(page) - 1]
    closePage()
    if (below) reloadPage(below)
  }
  if (revision) note(page, id, { revision, own: true, load })
}

/** Asks for a change, as `callService` does, of records as the page shows them. */
export async function askChange(
  page: Page,
  address: string,
  action: string,
  fields: Fields,
  options: CallOptions,
): Promise<Reply | null> {
  const known = seen.get(page) ?? new Map<string, Seen>()
  const named = new Set(JSON.stringify(fields).match(/\d+/g))
  const told = [...known].filter(([id, { own }]) => own || named.has(id))
  if (!told.length) return callService(address, action, fields, options)
  const { refused = 'toast' } = options
  const reply = await callService(
    address,
    action,
    { ...fields, seen: told.map(([id, { revision }]) => `${id}:${revision}`).join() },
    {
      ...options,
      refused(refusal) {
        if (refusal.changed) void offerReload(page, refusal, known.get(String(refusal.changed)))
        else if (typeof refused === 'function') refused(refusal)
        else if (refused === 'toast') toast(refusal.ReturnMessage)
      },
    },
  )
  // What the page has changed itself it has before it.
  if (reply) for (const [id] of told) known.delete(id)
  for (const pair of String(reply?.seen ?? '').split(',')) {
    const [id, revision] = pair.split(':')
    note(page, id, { revision, own: told.some(([each, { own }]) => own && each === id) })
  }
  return reply
}

/** What the user has typed stays until he gives it up. */
async function offerReload(page: Page, { ReturnMessage }: Reply, { load }: Partial<Seen> = {}) {
  const text = '重新加载会显示最新内容,本页未保存的修改将被替换。'
  if (await confirm(text, { title: ReturnMessage, yes: '重新加载', no: '留在本页' }))
    if (load) load()
    else reloadPage(page)
}
