import { type Page, reloadTabPages, pageStack } from '@/shell/pages'
import { onOtherWindowChange, storage } from '@/shell/storage'
import { getGlobalUserInfo } from './session'

// Another window may sign in another user or select another book, while this window still shows data of the former session.
// Then the tab pages load again. The pages above them keep the session for which they were opened: they can't save or load
// anything for the new one.

/** Sessions of the pages that were opened for a former session. */
const formerSessions = new WeakMap<Page, string>()

/** Returns the ids of the current user and book, or '' without a session. */
export function readSession() {
  const user = getGlobalUserInfo()
  return user ? `${user.UserId} ${user.book_id}` : ''
}
let session = readSession()

/** Reads the session again. If another window has changed it, the open pages keep the former one. */
function updateSession() {
  const newSession = readSession()
  if (!newSession || newSession === session) return
  const isFromOtherWindow = !storage.isFromThisWindow('UserInfo')
  if (session && isFromOtherWindow) {
    for (const page of pageStack) if (!formerSessions.has(page)) formerSessions.set(page, session)
    reloadTabPages()
  }
  session = newSession
}
onOtherWindowChange((key) => (key === 'UserInfo' || key === null) && updateSession())

/**
 * Returns whether all open pages belong to the current user and book. If not, another window has switched the account or the
 * book, and the open pages must not load or save anything.
 */
export function areOpenPagesOfCurrentSession(): boolean {
  updateSession()
  return pageStack.every((page) => (formerSessions.get(page) ?? session) === session)
}
