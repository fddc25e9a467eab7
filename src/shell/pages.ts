import {
  type Component,
  type InjectionKey,
  getCurrentInstance,
  inject,
  nextTick,
  onUnmounted,
  reactive,
  shallowReactive,
} from 'vue'
import { closeTopLayer } from './layers'

// The page stack. Its last page is in front, and the pages below it keep their state. Tab pages stay alive when the user
// switches tabs; the current tab page is the first page of the stack.

export type Query = Record<string, string>
type PageHook = 'show' | 'hide' | 'tabTap' | 'pullDown'
/** Loads the component of a page. For an unknown name, it loads a "page not found" component. */
type PageLoader = (name: string) => Promise<Component>
/** Has the name of each page as a key. `scripts/names.mjs` declares them. */
export interface Pages {}
export type PageName = keyof Pages

export interface Page {
  readonly id: number
  readonly name: PageName
  readonly query: Query
  /** Shown in the bar above the page. */
  title: string
  /** Whether the shell draws a bar with the title and a back button. False for a page with a header of its own. */
  hasBar: boolean
  /** False until the page is in front for the first time. After a reload, the pages below the top one aren't loaded yet. */
  shouldLoad: boolean
  /** Whether the component is mounted. Only then do `onShow` hooks run and results arrive. */
  isMounted: boolean
  readonly hooks: Record<PageHook, (() => unknown)[]>
  /** The objects of `useResultFields`, which take the results of pickers. */
  readonly resultTargets: Record<string, any>[]
  /** Results that came while the page couldn't take them. */
  readonly pendingResults: Record<string, unknown>[]
  /** Number of requests under way whose replies would overwrite results. Results wait until it is 0. */
  pendingLoads: number
}

interface Route {
  name: PageName
  query: Query
}

export const pageKey: InjectionKey<Page> = Symbol('page')

export const pageStack = shallowReactive<Page[]>([])
const tabPages = shallowReactive(new Map<PageName, Page>())
export let loadPage: PageLoader
let canOpenPage: StartOptions['canOpenPage']
let tabs: PageName[] = []
let entryPage: PageName
let lastId = 0

/** Number of pages that wait below the entry page until it lets the user in. Undefined once it has. */
let waitingPages: number | undefined
/** Whether the entry page, which is the sign-in page, has let the user in. */
export const hasEnteredApp = () => waitingPages === undefined

export const topPage = () => pageStack[pageStack.length - 1]
/** Returns all pages that are kept alive: those of the stack and all tab pages that have been opened. */
export const livePages = () => [...new Set([...tabPages.values(), ...pageStack])]
export const isTab = (name?: PageName) => !!name && tabs.includes(name)
/** Returns the address of a page, such as "/pages/billDetail/billDetail?id=5". */
export const pageUrl = ({ name, query }: Route) => {
  const text = new URLSearchParams(query).toString()
  return `/pages/${name}/${name}` + (text && `?${text}`)
}

function createPage({ name, query }: Route): Page {
  const hooks = { show: [], hide: [], tabTap: [], pullDown: [] }
  const state = { title: '', hasBar: true, shouldLoad: false, isMounted: false }
  const results = { resultTargets: [], pendingResults: [], pendingLoads: 0 }
  return reactive({ id: ++lastId, name, query, hooks, ...results, ...state }) as Page
}

const runHooks = (page: Page | undefined, hook: PageHook) => page?.hooks[hook].forEach((step) => step())

/** Changes the stack, then runs the `onHide` and `onShow` hooks if another page is in front. */
function changeStack(change: () => void) {
  const pageBefore = topPage()
  change()
  const newPage = topPage()
  if (newPage) newPage.shouldLoad = true
  if (newPage !== pageBefore) {
    runHooks(pageBefore, 'hide')
    if (newPage?.isMounted) runHooks(newPage, 'show') // a page that isn't mounted yet runs them later
  }
  void syncHistory()
}

/**
 * Finishes opening a page, once its component is mounted:
 * - Writes into the page the results of pickers that have arrived meanwhile.
 * - Runs the `onShow` hooks of the page, if it is in front.
 */
export function handlePageMounted(page: Page) {
  page.isMounted = true
  applyResults(page)
  if (page === topPage()) runHooks(page, 'show')
}

/** Runs the `onShow` hooks of the page in front again, so that it reloads what has changed meanwhile. */
export const rerunShowHooks = () => topPage()?.isMounted && runHooks(topPage(), 'show')

type QueryInput = Record<string, string | number | null | undefined>
const toQuery = (query: QueryInput): Query =>
  Object.fromEntries(Object.entries(query).map(([key, value]) => [key, String(value ?? '')]))

/**
 * Opens a page on top of the current page: `openPage('billDetail', { id })`. If `name` is a tab page, closes all other pages
 * and switches to the tab. A tab page doesn't get the `query`. An entry form only opens if the user has the right to it.
 */
export function openPage(name: PageName, query: QueryInput = {}) {
  if (isTab(name)) return switchTab(name)
  const route = { name, query: toQuery(query) }
  if (canOpenPage(name, route.query)) changeStack(() => pageStack.push(createPage(route)))
}

/** Opens a page in place of the current page. If `name` is a tab page, closes all other pages and switches to the tab. */
export function replacePage(name: PageName, query: QueryInput = {}) {
  if (isTab(name)) return switchTab(name)
  const route = { name, query: toQuery(query) }
  if (!canOpenPage(name, route.query)) return
  changeStack(() => {
    tabPages.delete(topPage()!.name)
    pageStack.splice(-1, 1, createPage(route))
  })
}

/** Reloads an open page with all its data. What the user has entered in the page is lost. */
export function reloadPage(page: Page) {
  const index = pageStack.indexOf(page)
  if (index < 0) return
  const fresh = createPage(page)
  if (isTab(page.name)) tabPages.set(page.name, fresh)
  changeStack(() => pageStack.splice(index, 1, fresh))
}

/**
 * Closes the page in front, or the `count` pages in front. A tab page never closes. If no page is left, the home tab opens.
 * Before the sign-in, the sign-in page opens instead.
 */
export function closePage(count = 1) {
  const isPageLeft = pageStack.length - (waitingPages ?? 0) > count
  if (isPageLeft) changeStack(() => pageStack.splice(-count))
  else if (!hasEnteredApp()) restartAt(entryPage)
  else if (tabs[0] && !isTab(pageStack[0]?.name)) switchTab(tabs[0])
  else if (pageStack.length > 1) changeStack(() => pageStack.splice(1))
}

/** When `autoClosePage` last closed a page. A Back right after that was meant for the closed page, not for the one below. */
let autoClosedAt = -Infinity
const hasJustAutoClosed = () => performance.now() - autoClosedAt < 350

/**
 * Closes the page in front, or the `count` pages in front, without a tap by the user: after a save or a delay. If the user
 * presses Back at the same moment, Back has no effect. To close a page after a tap, use `closePage`.
 */
export function autoClosePage(count = 1) {
  closePage(count)
  autoClosedAt = performance.now()
}

/** Handles the back button in a page's bar. */
export const goBack = () => void (hasJustAutoClosed() || closePage())

/** Switches to a tab and closes all pages that are open above the tabs. */
export function switchTab(name: PageName) {
  waitingPages = undefined
  changeStack(() => {
    const page = tabPages.get(name) ?? createPage({ name, query: {} })
    tabPages.set(name, page)
    pageStack.splice(0, pageStack.length, page)
  })
}

/** Handles a tap on a tab: switches to the tab page and runs its `onTabTap` hooks. */
export function tapTab(name: PageName) {
  switchTab(name)
  runHooks(tabPages.get(name), 'tabTap')
}

/** Closes the sign-in page after the user has signed in. Shows the page in the browser's address, or else the home tab. */
export function enterApp() {
  const waiting = waitingPages
  if (!waiting) return switchTab(tabs[0]!)
  waitingPages = undefined
  changeStack(() => pageStack.splice(waiting))
}

/** Closes all pages, including the tab pages, and opens the page `name`. */
export function restartAt(name: PageName, query: QueryInput = {}) {
  waitingPages = name === entryPage ? 0 : undefined
  changeStack(() => {
    tabPages.clear()
    const page = createPage({ name, query: toQuery(query) })
    if (isTab(name)) tabPages.set(name, page)
    pageStack.splice(0, pageStack.length, page)
  })
}

/** Makes all tab pages load again. The tab page in front loads at once, each other tab page when it is next shown. */
export function reloadTabPages() {
  changeStack(() => {
    tabPages.clear()
    const [bottom] = pageStack
    if (!isTab(bottom?.name)) return
    const page = createPage(bottom!)
    tabPages.set(page.name, page)
    pageStack.splice(0, 1, page)
  })
}

export const runPullDownHooks = (page: Page) => Promise.all(page.hooks.pullDown.map((step) => step()))

// The browser's history mirrors the stack. Each page has an entry, whose state holds the routes of the page and of all pages
// below it. So Back closes a page, and after a reload the user is still on the same page. One more entry is before the
// first page: with it, Back can close a dialog over the first page instead of leaving the app.
//
// On some phones Back skips entries that were added without a tap. That leads to two rules. The first tap adds the entries of
// the start again. And when Back has closed a dialog, not a page, the app goes forward to the entry that Back has left; a new
// entry would have been added without a tap.

/** Number of pages that have a history entry, up to the current entry. */
let historyDepth = 0
/** How many of these entries, from the first, were added after a tap. */
let tappedDepth = 0
let lastTapAt = -Infinity
/** The depth from which Back came when it closed a dialog or panel. The app goes forward to it. */
let depthBeforeBack = 0
/** The `history.go` of the app itself that is under way. `isCrossed`: the user has pressed Back meanwhile. */
let navigation: { from: number; isCrossed: boolean; finish: () => void } | undefined

const routesUpTo = (count: number) =>
  pageStack.slice(0, count).map(({ name, query }) => ({ name, query: { ...query } }))

/** Goes to another of the existing history entries. */
function goToDepth(to: number) {
  const [from, steps] = [historyDepth, to - historyDepth]
  historyDepth = to
  return new Promise<void>((finish) => {
    const started = { from, isCrossed: false, finish }
    navigation = started
    history.go(steps)
    // A browser that has dropped these entries fires no event.
    setTimeout(() => navigation === started && finishNavigation(), 1000)
  })
}

function finishNavigation() {
  navigation?.finish()
  navigation = undefined
}

let isSyncing = false
async function syncHistory() {
  if (isSyncing) return
  isSyncing = true
  try {
    await updateHistory()
  } catch (error) {
    isSyncing = false
    // iPhones refuse more than 100 changes in 30 seconds. The next change of the stack adds what is missing.
    if ((error as Error).name !== 'SecurityError') throw error
  }
}

/** Changes the browser's history until it has an entry for each page of the stack. */
async function updateHistory() {
  await Promise.resolve() // the stack may change again in the same step

  // After a Back that has closed a dialog: goes forward to the page that is still open.
  // If the app went forward at once, a second Back that follows immediately would be lost.
  if (depthBeforeBack > historyDepth) await new Promise((pass) => setTimeout(pass, 100))
  const depthOfOpenPage = () => Math.min(depthBeforeBack, pageStack.length)
  while (depthOfOpenPage() > historyDepth) await goToDepth(depthOfOpenPage())
  depthBeforeBack = 0

  // Goes back to the last entry that can stay. After a tap, entries that were added without one are replaced.
  const hasTapped = Date.now() - lastTapAt < 5000
  const reusableDepth = () => Math.min(pageStack.length, hasTapped ? tappedDepth : historyDepth)
  while (historyDepth > reusableDepth()) await goToDepth(reusableDepth())

  // Adds the missing entries. This also removes the entries of closed pages.
  while (historyDepth < pageStack.length) {
    if (historyDepth)
      history.replaceState(routesUpTo(historyDepth), '', pageUrl(pageStack[historyDepth - 1]!))
    tappedDepth = Math.min(tappedDepth, historyDepth)
    if (hasTapped) tappedDepth++
    history.pushState(routesUpTo(historyDepth + 1), '', pageUrl(pageStack[historyDepth]!))
    historyDepth++
  }
  history.replaceState(routesUpTo(historyDepth), '', pageUrl(topPage()!))
  isSyncing = false // without another await, so that a page that opens next is synced, too
}

/** Number of entries that browsers keep. */
const maxHistoryLength = 50

function handleTap({ isTrusted }: Event) {
  if (!isTrusted) return
  lastTapAt = Date.now()
  // In a full history the entries of the start aren't added again: going back to replace them would leave the app.
  if (history.length >= maxHistoryLength) tappedDepth = Math.max(tappedDepth, historyDepth)
  if (tappedDepth < historyDepth || historyDepth !== pageStack.length) void syncHistory()
}

/** Handles Back and Forward of the browser, and the end of the app's own navigation. */
function handlePopState(event: PopStateEvent) {
  const targetRoutes: Route[] = event.state ?? []
  const isOwnNavigation = navigation && (navigation.isCrossed || targetRoutes.length === historyDepth)
  if (isOwnNavigation) {
    historyDepth = targetRoutes.length
    finishNavigation()
    return event.stopImmediatePropagation() // else an open dialog would close, as after a Back by the user
  }

  /** How many pages the user wants to go back. Negative after Forward. */
  const stepsBack = (navigation?.from ?? historyDepth) - targetRoutes.length
  historyDepth = targetRoutes.length
  if (navigation) {
    // The user pressed Back before the app's own navigation was done. An event for the latter may follow or not.
    navigation.isCrossed = true
    setTimeout(finishNavigation, 200)
  }

  // Back first closes a panel, a list of options or a dialog over the page. Then all pages stay open.
  const keepsAllPages = stepsBack > 0 && (hasJustAutoClosed() || closeTopLayer())
  if (keepsAllPages) {
    depthBeforeBack = Math.max(depthBeforeBack, historyDepth + stepsBack)
    return void syncHistory()
  }
  const isNoPageLeft = pageStack.length - stepsBack <= (waitingPages ?? 0)
  if (isNoPageLeft) return leaveApp()
  if (stepsBack > 0) return closePage(stepsBack)

  // Forward opens the next page again, but not before the sign-in.
  if (historyDepth <= pageStack.length) return
  const nextRoute = targetRoutes.at(-1)!
  if (hasEnteredApp()) openPage(nextRoute.name, nextRoute.query)
  void syncHistory() // goes back if the page hasn't opened
}

/** Goes back to the site from which the user came. If there is none, the browser stays here and the app goes on. */
function leaveApp() {
  if (!historyDepth) history.replaceState([], '', pageUrl(topPage()!)) // Forward then leads back to this page
  history.go(-historyDepth - 1)
}

interface StartOptions {
  load: PageLoader
  /** The tab pages. The first is the home tab. */
  tabs: PageName[]
  /** The page that opens first, whatever the address. It calls `enterApp` to let the user in. */
  entryPage: PageName
  /** Whether a page opens by its address at once, without the entry page. */
  canSkipEntry: (name: PageName) => boolean
  /** Whether `openPage` may open a page. If not, this function also shows the user a message. */
  canOpenPage: (name: PageName, query: Query) => boolean
}

/**
 * Opens the first page when the app starts. This is the sign-in page, `entryPage`. After the sign-in, call `enterApp`. If
 * `canSkipEntry` returns true for the page in the browser's address, that page opens without a sign-in.
 */
export function startPages(options: StartOptions) {
  loadPage = options.load
  canOpenPage = options.canOpenPage
  tabs = options.tabs
  entryPage = options.entryPage
  const requestedName = location.pathname.match(/^\/pages\/(\w+)\/\1$/)?.[1] as PageName | undefined
  const requestedPage: Route = {
    name: requestedName ?? entryPage,
    query: Object.fromEntries(new URLSearchParams(location.search)),
  }
  // After a reload, the history still has an entry for each page that was open.
  const storedRoutes: Route[] = requestedName && Array.isArray(history.state) ? history.state : []
  historyDepth = tappedDepth = storedRoutes.length
  if (!historyDepth) history.replaceState([], '')

  let routes = [...storedRoutes.slice(0, -1), requestedPage]
  const skipsEntry = options.canSkipEntry(requestedPage.name)
  if (!skipsEntry) routes = withEntryPageOnTop(routes)
  waitingPages = Math.max(0, findEntryIndex(routes))
  // Preloads the page that is shown after the sign-in.
  if (!skipsEntry && waitingPages) void loadPage(requestedPage.name).catch(() => {})

  pageStack.push(...routes.map(createPage))
  if (isTab(pageStack[0]!.name)) tabPages.set(pageStack[0]!.name, pageStack[0]!)
  topPage()!.shouldLoad = true
  if (!waitingPages) void syncHistory()

  addEventListener('popstate', handlePopState)
  addEventListener('click', handleTap, true)
  document.addEventListener('visibilitychange', handleVisibility)
  handleVisibility()
}

function handleVisibility() {
  console.log(document.hidden ? 'App Hide' : 'App Show')
  // Other pages stay as they are, since they may contain what the user has entered.
  if (!document.hidden && isTab(topPage()?.name)) rerunShowHooks()
}

const findEntryIndex = (routes: Route[]) => routes.findIndex(({ name }) => name === entryPage)

/** Returns the routes with the entry page last, so that it is in front. The pages before it wait for the sign-in. */
function withEntryPageOnTop(routes: Route[]): Route[] {
  const entryIndex = findEntryIndex(routes)
  const waitingRoutes = entryIndex < 0 ? routes : routes.slice(0, entryIndex)
  const needsHomeTab = waitingRoutes.length > 0 && !isTab(waitingRoutes[0]!.name)
  return [
    ...(needsHomeTab ? [{ name: tabs[0]!, query: {} }] : []),
    ...waitingRoutes,
    routes[entryIndex] ?? { name: entryPage, query: {} },
  ]
}

// Composables for the setup of pages and of the components in them.

/** Returns the page to which the component belongs. */
export function usePage() {
  const page = inject(pageKey)
  if (!page) throw new Error('usePage must be called in the setup of a page or of a component in it')
  return page
}

/**
 * Returns the selector of the element in which panels that cover the whole page belong. Pass it as the `teleport` of a
 * popup, or as the `to` of a `<Teleport>`.
 */
export const useTeleportTarget = () => `#layer-${usePage().id}`

const hookRegistrar = (hook: PageHook) => (step: () => unknown) => void usePage().hooks[hook].push(step)

/** Runs a function each time that the page comes to the front, the first time included; on a tab page also when the app does. */
export const onShow = hookRegistrar('show')
/** Runs a function when the page is no longer in front: another one has opened over it, or it has closed. */
export const onHide = hookRegistrar('hide')
/** Runs a function when the user taps the tab of the page. */
export const onTabTap = hookRegistrar('tabTap')
/** Lets the user refresh the page by pulling it down. The indicator stays until the function is done, or for a second. */
export const onPullDown = hookRegistrar('pullDown')

/**
 * Returns `fields` as a reactive object that receives the results of pickers. For example, `returnResult({ payee_id: 5 })`
 * in a picker sets the field `payee_id` to 5. Results for other fields are ignored.
 */
export function useResultFields<T extends object>(fields: T) {
  const record = reactive(fields)
  usePage().resultTargets.push(record)
  return record
}

/**
 * Sends the result of a picker to the page below, and keeps the picker open. The page receives the result with
 * `useResultFields`. With `pagesBelow` 2, the result goes to the second page below.
 */
export function sendResult(fields: Record<string, unknown>, { pagesBelow = 1 } = {}) {
  const page = pageStack[pageStack.length - 1 - pagesBelow]
  page?.pendingResults.push(fields)
  if (page) applyResults(page)
}

/** Writes the pending results into a page, if nothing can overwrite them any more. Returns whether there were any. */
function applyResults(page: Page) {
  if (!page.isMounted || page.pendingLoads) return false
  const results = page.pendingResults.splice(0)
  for (const fields of results)
    for (const record of page.resultTargets)
      for (const [key, value] of Object.entries(fields)) if (key in record) record[key] = value
  return results.length > 0
}

/**
 * Holds back the results of pickers while a form loads its record. Otherwise, the loaded record would overwrite these
 * results. Call `deferResults` before the form loads. It returns a function that writes the results into the form. Call this
 * function when the form is filled.
 *
 *     const applyResults = deferResults()
 *     await load()
 *     await applyResults()
 */
export function deferResults(page = usePage()) {
  let isLoading = true
  page.pendingLoads++
  return async () => {
    if (!isLoading) return
    isLoading = false
    await nextTick() // components that appear only now may declare result fields, too
    page.pendingLoads--
    if (applyResults(page) && page === topPage()) runHooks(page, 'show')
  }
}

/**
 * Closes a picker and sends its result to the page below. This page receives the result with `useResultFields`.
 */
export function returnResult(fields: Record<string, unknown>, { pagesToClose = 1 } = {}) {
  sendResult(fields, { pagesBelow: pagesToClose })
  closePage(pagesToClose)
}

/**
 * Returns a function `whenShown(step)`, which runs `step` as soon as the page is in front. If the page closes first, `step`
 * never runs.
 */
export function useWhenShown() {
  const page = usePage()
  let waiting: (() => void)[] = []
  onShow(() => {
    const steps = waiting
    waiting = []
    steps.forEach((step) => step())
  })
  return (step: () => void) => (topPage() === page ? step() : void waiting.push(step))
}

/**
 * Returns a function `setTimer(ms, step)`, which runs `step` after `ms` milliseconds. `setTimer` returns a function that
 * cancels the timer. All timers are cancelled when the component is unmounted.
 */
export function useTimeout() {
  const timers = new Set<number>()
  if (getCurrentInstance()) onUnmounted(() => timers.forEach(clearTimeout))
  return (ms: number, step: () => void) => {
    const timer = window.setTimeout(() => {
      timers.delete(timer)
      step()
    }, ms)
    timers.add(timer)
    return () => clearTimeout(timer)
  }
}
