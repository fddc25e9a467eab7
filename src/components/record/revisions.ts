import { type CallOptions, type Fields, type Reply, callService } from '@/common/serviceClient'
import { confirm, toast } from '@/shell/messages'
import { type Page, closePage, reloadPage, pageStack } from '@/shell/pages'

// Optimistic locking. Each record has a `revision`, which the service raises with every change. The app tracks the revisions
// that a page shows, and sends them along with its changes. The service refuses a change if another user has changed a
// record since.

interface TrackedRecord {
  revision: unknown
  /** The page is about this record. Its revision is sent even if the request doesn't contain its id, e.g. for settings. */
  isMain: boolean
  /** Loads the current version after a conflict. Without it, the whole page is reloaded. */
  reload?: () => unknown
}
const recordsByPage = new WeakMap<Page, Map<string, TrackedRecord>>()

function track(page: Page, id: unknown, record: TrackedRecord) {
  if (!recordsByPage.has(page)) recordsByPage.set(page, new Map())
  if (id && record.revision !== undefined) recordsByPage.get(page)!.set(String(id), record)
}

/**
 * Remembers the revision of a record that `page` has loaded, for `callWithConflictCheck`. `useRecord` already does this for
 * the record that it loads.
 * - `requestFields`: the fields of the request that has loaded the record. The first id in them is taken as the record's id.
 *   If that id belongs to another record, pass {}: then `record.id` is used.
 * - `record`: the loaded record, or an array of records.
 */
export function trackRecord(page: Page, requestFields: Fields, record: Record<string, any>) {
  const [, requestedId] =
    Object.entries(requestFields).find(([name, value]) => /id$/i.test(name) && value) ?? []
  if (record.revision !== undefined)
    return track(page, requestedId ?? record.id, { revision: record.revision, isMain: true })
  for (const { id, revision } of [record].flat()) track(page, id, { revision, isMain: true })
}

/**
 * Remembers the revisions of the rows in a list, for `callWithConflictCheck`.
 * - `reload`: loads the list again. It's called after a conflict: another user has changed a row, and this user agrees to
 *   reload.
 * - Without `reload`, the whole page is reloaded instead.
 */
export function trackRows(page: Page, rows: Record<string, any>[], reload?: () => unknown) {
  for (const { id, revision } of rows)
    if (!recordsByPage.get(page)?.get(String(id))?.isMain)
      track(page, id, { revision, isMain: false, reload })
}

/**
 * Remembers the revision of a record that the page below `page` has loaded, for `callWithConflictCheck`. Pass the `id` and
 * `revision` from the query of `page`.
 */
export function trackRecordFromBelow(page: Page, id: unknown, revision: unknown) {
  const reload = () => {
    const below = pageStack[pageStack.indexOf(page) - 1]
    closePage()
    if (below) reloadPage(below)
  }
  if (Number(revision)) track(page, id, { revision, isMain: true, reload })
}

/**
 * Calls a service action that changes data, like `callService`. The service refuses if another user has changed a record
 * since `page` has loaded it. The user is then asked whether to reload. Returns null after a refusal or a failed request.
 */
export async function callWithConflictCheck(
  page: Page,
  address: string,
  action: string,
  fields: Fields,
  options: CallOptions,
): Promise<Reply | null> {
  const trackedRecords = recordsByPage.get(page) ?? new Map<string, TrackedRecord>()
  // The request may concern each record whose id occurs in its fields.
  const numbersInRequest = new Set(JSON.stringify(fields).match(/\d+/g))
  const checkedRecords = [...trackedRecords].filter(([id, { isMain }]) => isMain || numbersInRequest.has(id))
  if (!checkedRecords.length) return callService(address, action, fields, options)

  const { refused = 'toast' } = options
  const seenRevisions = checkedRecords.map(([id, { revision }]) => `${id}:${revision}`).join()
  const reply = await callService(
    address,
    action,
    { ...fields, seen: seenRevisions },
    {
      ...options,
      refused(refusal) {
        const { changed: changedId } = refusal
        if (changedId) void offerReload(page, refusal, trackedRecords.get(String(changedId)))
        else if (typeof refused === 'function') refused(refusal)
        else if (refused === 'toast') toast(refusal.ReturnMessage)
      },
    },
  )

  // The reply contains the new revisions of what the page has changed.
  if (reply) for (const [id] of checkedRecords) trackedRecords.delete(id)
  const mainIds = checkedRecords.filter(([, { isMain }]) => isMain).map(([id]) => id)
  for (const pair of String(reply?.seen ?? '').split(',')) {
    const [id = '', revision] = pair.split(':')
    track(page, id, { revision, isMain: mainIds.includes(id) })
  }
  return reply
}

/** Asks the user whether to reload after a conflict. Otherwise the page stays, with what he has typed. */
async function offerReload(page: Page, { ReturnMessage }: Reply, { reload }: Partial<TrackedRecord> = {}) {
  const text = '重新加载会显示最新内容,本页未保存的修改将被替换。'
  if (await confirm(text, { title: ReturnMessage, yes: '重新加载', no: '留在本页' }))
    if (reload) reload()
    else reloadPage(page)
}
