import { type Page, renewTabs, stack } from '@/shell/pages'
import { onOtherWindow, storage } from '@/shell/storage'
import { getGlobalUserInfo } from './session'

// Another window may sign somebody else in, or choose another book, while this one still shows what belongs to the
// first. Its tabs then start afresh. The pages above them belong to whom they were opened for: in another name they
// neither save nor ask for more.

const owners = new WeakMap<Page, string>()

/** The user and the book that are signed in; '' without a session. */
function signedIn() {
  const session = getGlobalUserInfo()
  return session ? `${session.UserId} ${session.book_id}` : ''
}
let owner = signedIn()

function follow() {
  const next = signedIn()
  if (!next || next === owner) return
  if (owner && !storage.isOwn('UserInfo')) {
    for (const page of stack) if (!owners.has(page)) owners.set(page, owner)
    renewTabs()
  }
  owner = next
}
onOtherWindow((key) => (key === 'UserInfo' || key === null) && follow())

/** Whether all that lies on the screen belongs to whoever is signed in. */
export function isOurs(): boolean {
  follow()
  return stack.every((page) => (owners.get(page) ?? owner) === owner)
}
