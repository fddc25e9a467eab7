import { type Page, reloadTabs, pageStack } from '@/shell/pages'
import { onOtherWindowChange, storage } from '@/shell/storage'
import { getGlobalUserInfo } from './session'

// Another window may sign in another user or select another book, while this window still shows data of the former session.
// Then the tab pages load again. The pages above them keep their owner, the session for which they were opened: they can't
// save or load anything for the new one.

/** Owners of the pages that were opened for a former session. */
const owners = new WeakMap<Page, string>()

/** Returns the ids of the current user and book, or '' without a session. */
function currentOwner() {
  const session = getGlobalUserInfo()
  return session ? `${session.UserId} ${session.book_id}` : ''
}
let owner = currentOwner()

function updateOwner() {
  const next = currentOwner()
  if (!next || next === owner) return
  if (owner && !storage.isFromThisWindow('UserInfo')) {
    for (const page of pageStack) if (!owners.has(page)) owners.set(page, owner)
    reloadTabs()
  }
  owner = next
}
onOtherWindowChange((key) => (key === 'UserInfo' || key === null) && updateOwner())

/**
 * Returns whether all open pages belong to the current user and book. If not, another window has switched the account or the
 * book, and the open pages must not load or save anything.
 */
export function areOpenPagesOfCurrentSession(): boolean {
  updateOwner()
  return pageStack.every((page) => (owners.get(page) ?? owner) === owner)
}
