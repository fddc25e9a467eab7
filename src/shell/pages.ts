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
import { closeLayer } from './layers'

// One stack of live pages. The last one shows; those below stay as they were.
// Tab pages live on beside the stack: the current one is its first page.

export type Query = Record<string, string>
type Moment = 'show' | 'hide' | 'tabTap' | 'pullDown'
/** The component of a page, or of the one that says that there is no such page. */
type Loader = (name: string) => Promise<Component>
/** Every page there is, declared by the app. */
export interface Pages {}
export type PageName = keyof Pages

export interface Page {
  readonly id: number
  readonly name: PageName
  readonly query: Query
  /** Shown in the bar above the page. */
  title: string
  /** A page that draws its own header switches the bar off. */
  bar: boolean
  /** Created: after a reload the pages below sleep until the user gets back to them. */
  awake: boolean
  /** Its first show step may run. */
  ready: boolean
  readonly hooks: Record<Moment, (() => unknown)[]>
  /** The records that pages above may write into. */
  readonly inbox: Record<string, any>[]
  /** What they have written while the page could not take it. */
  readonly mail: Record<string, unknown>[]
  /** How many answers it still waits for that would overwrite it. */
  waits: number
}

interface Place {
  name: PageName
  query: Query
}

export const PAGE: InjectionKey<Page> = Symbol('page')

export const stack = shallowReactive<Page[]>([])
const tabPages = shallowReactive(new Map<PageName, Page>())
export let loadPage: Loader
let tabs: PageName[] = []
let first: PageName
let lastId = 0

/** How many pages sleep behind the app's first page until it lets somebody in. Undefined once it has. */
let behind: number | undefined
export const isInside = () => behind === undefined

export const topPage = () => stack[stack.length - 1]
export const livePages = () => [...new Set([...tabPages.values(), ...stack])]
export const isTab = (name?: PageName) => !!name && tabs.includes(name)
export const addressOf = ({ name, query }: Place) => {
  const text = new URLSearchParams(query).toString()
  return `/pages/${name}/${name}` + (text && `?${text}`)
}

function createPage({ name, query }: Place): Page {
  const hooks = { show: [], hide: [], tabTap: [], pullDown: [] }
  const state = { title: '', bar: true, awake: false, ready: false, waits: 0 }
  return reactive({ id: ++lastId, name, query, hooks, inbox: [], mail: [], ...state }) as Page
}

const run = (page: Page | undefined, moment: Moment) => page?.hooks[moment].forEach((step) => step())

/** Applies a change of the stack, then tells the pages that left and came to the front. */
function change(steps: () => void) {
  const before = topPage()
  steps()
  const now = topPage()
  if (now) now.awake = true
  if (now !== before) {
    run(before, 'hide')
    if (now?.ready) run(now, 'show')
  }
  void mirror()
}

/** The page's component has been created: its first show step follows. */
export function pageReady(page: Page) {
  page.ready = true
  deliver(page)
  if (page === topPage()) run(page, 'show')
}

/** For news that reaches the page in front as if the user had just come back to it. */
export const showAgain = () => topPage()?.ready && run(topPage(), 'show')

type QueryIn = Record<string, string | number | null | undefined>
const texts = (query: QueryIn): Query =>
  Object.fromEntries(Object.entries(query).map(([key, value]) => [key, String(value ?? '')]))

export function openPage(name: PageName, query: QueryIn = {}) {
  if (isTab(name)) return switchTab(name)
  change(() => stack.push(createPage({ name, query: texts(query) })))
}

export function replacePage(name: PageName, query: QueryIn = {}) {
  if (isTab(name)) return switchTab(name)
  change(() => {
    tabPages.delete(topPage()!.name)
    stack.splice(-1, 1, createPage({ name, query: texts(query) }))
  })
}

/** Begins a page anew, with all that it loads. */
export function reopenPage(page: Page) {
  const place = stack.indexOf(page)
  if (place < 0) return
  const fresh = createPage(page)
  if (isTab(page.name)) tabPages.set(page.name, fresh)
  change(() => stack.splice(place, 1, fresh))
}

/** Closes the top pages. The last page of all gives way to the home tab, and before anybody is in to the first page. */
export function closePage(count = 1) {
  if (stack.length - (behind ?? 0) > count) change(() => stack.splice(-count))
  else if (!isInside()) restartAt(first)
  else if (tabs[0] && !isTab(stack[0]?.name)) switchTab(tabs[0])
  else if (stack.length > 1) change(() => stack.splice(1))
}

/** When a page has last closed by itself. A Back that comes at once was meant for that one, not for the page below. */
let closedAt = -Infinity
const isLate = () => performance.now() - closedAt < 350

/** Closes pages that have done their work, a while after the user's last tap. */
export function closeDone(count = 1) {
  closePage(count)
  closedAt = performance.now()
}

/** What the button in a page's bar does. */
export const goBack = () => void (isLate() || closePage())

/** Shows a tab page; every page above the tabs closes. */
export function switchTab(name: PageName) {
  behind = undefined
  change(() => {
    const page = tabPages.get(name) ?? createPage({ name, query: {} })
    tabPages.set(name, page)
    stack.splice(0, stack.length, page)
  })
}

export function tapTab(name: PageName) {
  switchTab(name)
  run(tabPages.get(name), 'tabTap')
}

/** The first page lets somebody in: to what the address has named, or home. */
export function enter() {
  const waiting = behind
  if (!waiting) return switchTab(tabs[0]!)
  behind = undefined
  change(() => stack.splice(waiting))
}

/** Closes everything, tab pages included, and starts again at one page. */
export function restartAt(name: PageName, query: QueryIn = {}) {
  behind = name === first ? 0 : undefined
  change(() => {
    tabPages.clear()
    const page = createPage({ name, query: texts(query) })
    if (isTab(name)) tabPages.set(name, page)
    stack.splice(0, stack.length, page)
  })
}

/** Tab pages start afresh, each when it is next shown. */
export function renewTabs() {
  change(() => {
    tabPages.clear()
    const [bottom] = stack
    if (!isTab(bottom?.name)) return
    const page = createPage(bottom!)
    tabPages.set(page.name, page)
    stack.splice(0, 1, page)
  })
}

export const pullDown = (page: Page) => Promise.all(page.hooks.pullDown.map((step) => step()))

// The browser's history follows the stack: one entry a page, each holding the places below it,
// so that Back closes a page and a reload keeps the user where they were. Below them lies one more,
// so that Back also closes what lies over the first page before it leaves the app.
// A phone's own Back may pass over entries that no tap has made. So those of the start are made again by the first tap,
// and what Back has left without closing its page is gone forward to, not made anew.

let depth = 0
/** How many entries a tap has made, from the first. */
let firm = 0
let tappedAt = -Infinity
/** Where Back came from when it closed what lay over a page. */
let left = 0
/** The way that the app itself is on. */
let travelling: { from: number; crossed: boolean; arrive: () => void } | undefined

const places = (count: number) =>
  stack.slice(0, count).map(({ name, query }) => ({ name, query: { ...query } }))

/** Moves along the entries that there are. */
function travel(to: number) {
  const [from, steps] = [depth, to - depth]
  depth = to
  return new Promise<void>((done) => {
    const way = { from, crossed: false, arrive: done }
    travelling = way
    history.go(steps)
    // A browser that has forgotten those entries answers nothing.
    setTimeout(() => travelling === way && arrived(), 1000)
  })
}

function arrived() {
  travelling?.arrive()
  travelling = undefined
}

let mirroring = false
async function mirror() {
  if (mirroring) return
  mirroring = true
  try {
    await followStack()
  } catch (error) {
    mirroring = false
    // An iPhone refuses more than 100 changes in half a minute. What is missing then, the next one makes up for.
    if ((error as Error).name !== 'SecurityError') throw error
  }
}

async function followStack() {
  await Promise.resolve()
  // A second Back that follows at once would be lost on the way forward.
  if (left > depth) await new Promise((pass) => setTimeout(pass, 100))
  for (let to; (to = Math.min(left, stack.length)) > depth;) await travel(to)
  left = 0
  const tapped = Date.now() - tappedAt < 5000
  const stays = () => Math.min(stack.length, tapped ? firm : depth)
  while (depth > stays()) await travel(stays())
  while (depth < stack.length) {
    if (depth) history.replaceState(places(depth), '', addressOf(stack[depth - 1]!))
    firm = Math.min(firm, depth) + Number(tapped)
    history.pushState(places(depth + 1), '', addressOf(stack[depth]!))
    depth++
  }
  history.replaceState(places(depth), '', addressOf(topPage()!))
  mirroring = false // at once: a page that opens in the next moment has to be followed, too
}

/** As many entries as browsers keep. A full history gives up those that no tap has made: a step back would leave the app. */
const most = 50

function tapped({ isTrusted }: Event) {
  if (!isTrusted) return
  tappedAt = Date.now()
  if (history.length >= most) firm = Math.max(firm, depth)
  if (firm < depth || depth !== stack.length) void mirror()
}

function travelled(event: PopStateEvent) {
  const target: Place[] = event.state ?? []
  if (travelling && (travelling.crossed || target.length === depth)) {
    depth = target.length
    arrived()
    return event.stopImmediatePropagation() // no dialog takes this for a Back
  }
  const closes = (travelling?.from ?? depth) - target.length
  depth = target.length
  if (travelling) {
    // A Back that was pressed meanwhile started where the app did. Whether the app's own steps still follow, a moment tells.
    travelling.crossed = true
    setTimeout(arrived, 200)
  }
  // Back first closes what lies over the page: a panel, a list of options, a dialog.
  if (closes > 0 && (isLate() || closeLayer())) {
    left = Math.max(left, depth + closes)
    return void mirror()
  }
  if (stack.length - closes <= (behind ?? 0)) return leave()
  if (closes > 0) return closePage(closes)
  if (depth <= stack.length) return
  if (isInside()) openPage(target.at(-1)!.name, target.at(-1)!.query)
  else void mirror()
}

/** Goes to where the user came from. Who came from nowhere is still here, and may go on. */
function leave() {
  if (!depth) history.replaceState([], '', addressOf(topPage()!)) // the way forward leads here again
  history.go(-depth - 1)
}

interface Start {
  load: Loader
  /** The tab pages; the first is home. */
  tabs: PageName[]
  /** Where the app opens, whatever its address: this page calls `enter` for whoever may go on. */
  first: PageName
  /** Pages that an address opens at once. */
  open: (name: PageName) => boolean
}

/**
 * Starts the stack at its first page. Behind it wait the page that the address names and those that lay below it before a
 * reload, else home.
 */
export function startPages(options: Start) {
  loadPage = options.load
  tabs = options.tabs
  first = options.first
  const name = location.pathname.match(/^\/pages\/(\w+)\/\1$/)?.[1] as PageName | undefined
  const here = { name: name ?? first, query: Object.fromEntries(new URLSearchParams(location.search)) }
  const kept: Place[] = name && Array.isArray(history.state) ? history.state : []
  depth = firm = kept.length
  if (!depth) history.replaceState([], '')

  let pages = [...kept.slice(0, -1), here]
  const door = pages.findIndex((place) => place.name === first)
  behind = Math.max(door, 0)
  if (!options.open(here.name)) {
    const from = pages[door] ?? { name: first, query: {} }
    pages = pages.slice(0, door < 0 ? undefined : door)
    if (pages.length && !isTab(pages[0]!.name)) pages.unshift({ name: tabs[0]!, query: {} })
    behind = pages.length
    if (behind) void loadPage(here.name).catch(() => {}) // by the time that it is shown, it has come
    pages.push(from)
  }
  stack.push(...pages.map(createPage))
  if (isTab(stack[0]!.name)) tabPages.set(stack[0]!.name, stack[0]!)
  topPage()!.awake = true
  if (!behind) void mirror()

  addEventListener('popstate', travelled)
  addEventListener('click', tapped, true)
  const tell = () => console.log(document.hidden ? 'App Hide' : 'App Show')
  document.addEventListener('visibilitychange', tell)
  tell()
}

// What a page uses of its own place on the stack.

export function usePage() {
  const page = inject(PAGE)
  if (!page) throw new Error('usePage belongs to the setup of a page')
  return page
}

/** Where a panel opens that has to cover the whole page, also out of another panel. */
export const useLayer = () => `#layer-${usePage().id}`

const hook = (moment: Moment) => (step: () => unknown) => void usePage().hooks[moment].push(step)

/** Every time the page comes to the front, also the first. */
export const onShow = hook('show')
export const onHide = hook('hide')
export const onTabTap = hook('tabTap')
/** Gives the page a pull-to-refresh; its indicator goes when the step is done. */
export const onPullDown = hook('pullDown')

/** Declares fields that pages above may write; the result is reactive. */
export function handsIn<T extends object>(fields: T) {
  const record = reactive(fields)
  usePage().inbox.push(record)
  return record
}

/** Writes fields that the page some levels below has declared. Others are left out. */
export function writeBelow(fields: Record<string, unknown>, levels = 1) {
  const page = stack[stack.length - 1 - levels]
  page?.mail.push(fields)
  if (page) deliver(page)
}

/** Gives a page what was written for it, as soon as nothing can overwrite that any more. */
function deliver(page: Page) {
  if (!page.ready || page.waits) return false
  const mail = page.mail.splice(0)
  for (const fields of mail)
    for (const record of page.inbox)
      for (const [key, value] of Object.entries(fields)) if (key in record) record[key] = value
  return mail.length > 0
}

/**
 * For a form that asks for what it starts with: what the user picks meanwhile waits for that answer. The result says
 * that the form is filled; the user then comes back to it with the choice.
 */
export function awaitFilling(page = usePage()) {
  let waiting = true
  page.waits++
  return async () => {
    if (!waiting) return
    waiting = false
    await nextTick() // what shows only now may declare fields, too
    page.waits--
    if (deliver(page) && page === topPage()) run(page, 'show')
  }
}

/** A picker's last step: writes into the page below, then closes. */
export function handBack(fields: Record<string, unknown>, levels = 1) {
  writeBelow(fields, levels)
  closePage(levels)
}

/**
 * Runs a step of the page once the page is in front: at once, or when what was opened over it has closed. Once the page
 * has gone, never.
 */
export function useInFront() {
  const page = usePage()
  let waiting: (() => void)[] = []
  onShow(() => {
    const steps = waiting
    waiting = []
    steps.forEach((step) => step())
  })
  return (step: () => void) => (topPage() === page ? step() : void waiting.push(step))
}

/** A timer that dies with the page (or component) that set it. Call it from setup, or keep `useLater()`. */
export function useLater() {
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
