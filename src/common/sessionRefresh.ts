import { onUnmounted } from 'vue'
import { UserServiceUrl } from '@/shared/services'
import { emit, listen } from '@/shell/events'
import { toast } from '@/shell/messages'
import { hasEnteredApp } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { loadAllCategories, loadFormSettings } from './companyCache'
import { getTodayStartDate } from './dates'
import { areOpenPagesOfCurrentSession } from './pageOwners'
import { type Reply, callService, failedRequestCount, upgradeCode } from './serviceClient'
import { getBookId, getEncryptKey, getGlobalUserInfo } from './session'

// People keep the app open for days, while others change their permissions and the settings of the book. So the app loads the
// session and the settings again on each new day, after an hour in the background, and when the user pulls the home tab down.

const longAbsence = 3600_000

/** Day of the last refresh, or '' if the next one is due. If a request fails, it stays due and is repeated every minute. */
let refreshedOn = getTodayStartDate()
let hiddenAt = Infinity
let running: Promise<void> | undefined

/** Runs a step after each refresh of the session, until the component is unmounted. */
export const onSessionRefreshed = (step: () => unknown) => onUnmounted(listen('session-refreshed', step))

/**
 * Loads the user's permissions, the settings that forms read and the categories again, then runs the steps of
 * `onSessionRefreshed`. Open forms keep what the user has entered.
 */
export const refreshSession = () => (running ??= refresh().finally(() => (running = undefined)))

/**
 * Shows the message that the user lacks a right. Also loads his rights again, since an administrator may have granted it a
 * moment ago: then the next tap works.
 */
export function showMissingRight(message = '暂无该权限') {
  toast(message)
  // Pages of a former session can't load anything.
  if (areOpenPagesOfCurrentSession()) void reloadRights()
}

async function refresh() {
  const day = getTodayStartDate()
  const failuresBefore = failedRequestCount
  let isUpgrading = false
  await reloadSession(({ ReturnMessage }) => (isUpgrading = ReturnMessage === upgradeCode))
  // What the service refuses isn't requested again soon, because it would refuse that as well. But an upgrade ends soon.
  if (failedRequestCount === failuresBefore && !isUpgrading) refreshedOn = day
}

/** Loads the user's rights and stores them. Returns whether that has succeeded. */
async function reloadRights(refused: 'silent' | ((refusal: Reply) => void) = 'silent'): Promise<boolean> {
  const sessionKeyBefore = getEncryptKey()
  // If the service refuses, the user sees its message at his next request.
  const reply = await callService(UserServiceUrl, 'StartLogin', {}, { refused, failed: 'silent' })
  // If the user has signed out and in again meanwhile, the reply contains the former session.
  if (!reply || getEncryptKey() !== sessionKeyBefore) return false
  // The service selects another book if the user can no longer open this one. The app stays in the current book, so that
  // nothing that was entered gets lost. The next request then shows the service's message.
  if (Number(reply.UserInfo.book_id) !== Number(getBookId())) return false
  storage.set('UserInfo', reply.UserInfo)
  return true
}

async function reloadSession(refused: (refusal: Reply) => void) {
  if (!(await reloadRights(refused))) return
  // Browsers run six requests at a time. Loading in steps leaves some of them free, so that a save doesn't have to wait. If
  // another window has signed out meanwhile, a request would replace the page in front by the sign-in page.
  await loadFormSettings()
  if (!getGlobalUserInfo()) return
  await loadAllCategories()
  if (getGlobalUserInfo()) emit('session-refreshed')
}

function refreshIfDue() {
  if (document.hidden || !getGlobalUserInfo() || !hasEnteredApp()) return
  // Pages of a former session can't load anything. The refresh waits until the user has closed them.
  if (!areOpenPagesOfCurrentSession()) return
  if (refreshedOn !== getTodayStartDate()) void refreshSession()
}

/**
 * Loads the user's permissions and settings again on each new day and after an hour in the background. Call it once, when
 * the app starts.
 */
export function keepSessionFresh() {
  setInterval(refreshIfDue, 60_000)
  // After a long sleep, a phone may need some seconds to get online.
  addEventListener('online', refreshIfDue)
  document.addEventListener('visibilitychange', () => {
    if (document.hidden) return void (hiddenAt = Date.now())
    if (Date.now() - hiddenAt >= longAbsence) refreshedOn = ''
    refreshIfDue()
  })
}
