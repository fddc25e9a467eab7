import { topDialog } from './layers'

// Moves the focus for users of screen readers and keyboards: to a page that comes to the front, into a dialog that opens over
// it, and back to the control that they used last.

/** Returns the page in front, once it has a label that screen readers can read out. */
const pageInFront = () =>
  [...document.querySelectorAll<HTMLElement>('[data-page][aria-label]')].find(
    (page) => page.getClientRects().length,
  )

/** The pages and dialogs that the user has been in, the current one last. */
let containers: HTMLElement[] = []
/** The control that was used last in each page and dialog. */
const lastControls = new WeakMap<Element, HTMLElement>()
const containerOf = (element: Element | null) =>
  element?.closest<HTMLElement>('[role=dialog], .van-popup, [data-page]')

function rememberControl({ target }: Event) {
  const control = target instanceof Element && target.closest<HTMLElement>('button, a, [tabindex]')
  if (!control || control.matches('.van-overlay')) return
  // A button that opens a popup may be outside of all pages and dialogs.
  const container = containerOf(control) ?? (control.ariaHasPopup && containers.at(-1))
  if (container && container !== control) lastControls.set(container, control)
}

/** Moves the focus into the dialog or page in front, unless it is there already. */
function moveFocus() {
  const container = topDialog() ?? pageInFront()
  if (!container || container === containers.at(-1)) return
  const isReturn = containers.includes(container)
  const containersBelow = isReturn ? containers.slice(0, containers.indexOf(container)) : containers
  containers = [...containersBelow.filter((each) => each.isConnected), container]

  const heading = container.querySelector(':scope > :is(.van-dialog__header, .van-action-sheet__header)')
  if (heading) container.ariaLabel = heading.textContent // Vant reuses the element of a dialog for the next one
  const hasFocus = containerOf(document.activeElement) === container
  if (hasFocus) return

  if (!container.hasAttribute('tabindex')) container.tabIndex = -1 // only elements with a tabindex can get the focus
  const control = isReturn
    ? lastControls.get(container)
    : container.querySelector<HTMLElement>('[role=menuitem]')
  control?.focus({ preventScroll: true })
  if (document.activeElement !== control) container.focus({ preventScroll: true })
}

/**
 * Moves the keyboard focus into each page or dialog that opens, and back when it closes. Call it once, when the app starts.
 */
export function manageFocus() {
  let isScheduled = false
  const schedule = () => {
    if (isScheduled) return
    isScheduled = true
    setTimeout(() => ((isScheduled = false), moveFocus()), 50) // not at each frame of an animation: long lists make it slow
  }
  const attributeFilter = ['class', 'style', 'aria-label']
  new MutationObserver(schedule).observe(document.body, { subtree: true, childList: true, attributeFilter })
  addEventListener('click', rememberControl, true)
  addEventListener('focusin', rememberControl)
}
