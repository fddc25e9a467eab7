import { topPanel } from './layers'

// Whoever hears the app, or works by keyboard, goes where eyes and fingers go: to a page that comes to the front, into
// what opens over it, and back to where they were.

/** The page in front, as soon as it has a name to be told by. */
const pageInFront = () =>
  [...document.querySelectorAll<HTMLElement>('[data-page][aria-label]')].find(
    (page) => page.getClientRects().length,
  )

/** Where the user has been, the present place last: pages, and panels over them. */
let places: HTMLElement[] = []
/** What was used last in each. */
const used = new WeakMap<Element, HTMLElement>()
const placeOf = (element: Element | null) =>
  element?.closest<HTMLElement>('[role=dialog], .van-popup, [data-page]')

function note({ target }: Event) {
  const control = target instanceof Element && target.closest<HTMLElement>('button, a, [tabindex]')
  if (!control || control.matches('.van-overlay')) return
  const place = placeOf(control) ?? (control.ariaHasPopup && places.at(-1))
  if (place && place !== control) used.set(place, control)
}

function follow() {
  const place = topPanel() ?? pageInFront()
  if (!place || place === places.at(-1)) return
  const returns = places.includes(place)
  places = places.slice(0, returns ? places.indexOf(place) : undefined).filter((each) => each.isConnected)
  places.push(place)
  const heading = place.querySelector(':scope > :is(.van-dialog__header, .van-action-sheet__header)')
  if (heading) place.ariaLabel = heading.textContent // a dialog may ask for something else each time
  if (placeOf(document.activeElement) === place) return
  if (!place.hasAttribute('tabindex')) place.tabIndex = -1
  const first = returns ? used.get(place) : place.querySelector<HTMLElement>('[role=menuitem]')
  first?.focus({ preventScroll: true })
  if (document.activeElement !== first) place.focus({ preventScroll: true })
}

export function followByFocus() {
  let waits = false
  const change = () => {
    if (waits) return
    waits = true
    setTimeout(() => ((waits = false), follow()), 50) // not with every frame that moves: lists may be long
  }
  const attributeFilter = ['class', 'style', 'aria-label']
  new MutationObserver(change).observe(document.body, { subtree: true, childList: true, attributeFilter })
  addEventListener('click', note, true)
  addEventListener('focusin', note)
}
